// What clumsy and hostile peers send: proper texts with random faults, the same ones in each run. With
// TARSK_FUZZ=1000 a test tries a thousand times as many.
#pragma once
#include <QByteArrayList>
#include <random>

class FaultyTexts {
public:
    explicit FaultyTexts(QByteArrayList proper) : m_proper(std::move(proper)) {}

    static int rounds(int usual) { return usual * std::max(1, qEnvironmentVariableIntValue("TARSK_FUZZ")); }
    // From 0 up to the limit, without it.
    qsizetype number(qsizetype limit) { return qsizetype(m_random() % size_t(limit)); }

    QByteArray next() {
        QByteArray text = any();
        for (qsizetype faults = number(5); faults > 0; --faults)
            spoil(text, number(text.size() + 1));
        return text;
    }

private:
    const QByteArray &any() { return m_proper[number(m_proper.size())]; }

    void spoil(QByteArray &text, qsizetype place) {
        static const QByteArrayList extremes{"-1",    "999999", "99999999999999999999",
                                             "1e999", "nan",    QByteArray(1, '\0'),
                                             "\xC3",  "\x81",   "%",
                                             "'",     "..",     "\r\n"};
        switch (number(6)) {
        case 0:
            text.insert(place, char(number(256)));
            break;
        case 1:
            text.remove(place, 1 + number(12));
            break;
        case 2:
            text.insert(place, extremes[number(extremes.size())]);
            break;
        case 3:
            text.insert(place, text.mid(place, 1 + number(20)).repeated(1 + number(50)));
            break;
        case 4:
            text = text.first(place) + any().mid(number(20));
            break;
        case 5:
            text.truncate(place);
            break;
        }
    }

    QByteArrayList m_proper;
    std::mt19937 m_random{1};
};
