/*
 * Provides the language selection with two languages to choose from.
 */
#include "app/frmLanguageSel.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// The languages go into the constructor, so this entry makes the form itself.
static const Windows windows{
    {u"frmLanguageSel"_s, [] {
         return std::make_unique<frmLanguageSel>(QList<VarnekLan::LanguageFile>{
             {u"Z9Lang_en"_s, u"English"_s, u"1.0"_s}, {u"Z9Lang_de"_s, u"Deutsch"_s, u"1.0"_s}});
     }}};
