/*
 * Checks that a text is hashed with one byte for each character, such as F1 for ñ, and that texts
 * beyond those characters still get different digests.
 */
#include "core/system/CSHA256.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Digests, AreThoseOfTheSingleByteText) {
    EXPECT_EQ(CSHA256::SHA256({}), u"e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    // printf 'ma\xf1ana' | sha256sum
    EXPECT_EQ(CSHA256::SHA256(u"mañana"_s),
              u"a8a187ea63027cb5f76f433d6c553972be6ff8f79dcc8db463c14fd1c86eda31");
    EXPECT_NE(CSHA256::SHA256(u"密码"_s), CSHA256::SHA256(u"口令"_s));
}
