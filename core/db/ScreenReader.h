// What a screen reads by itself (refreshes, alerts, lists that follow the plant) is read beside the window,
// on a connection of its own, so that no window ever waits for what nobody asked. One reader a list:
//     m_reader.ask([ids] { return Mach::LoadWithStates(ids); },
//                  [this](const QList<Mach> &machines) { show(machines); });
// The first function may use every data class that only reads; of the window it gets copies, never `this`.
// The second one gets the finished result. It is not called when the window has asked something newer
// meanwhile, or is gone. A question that finds no answer is asked again until there is one.
#pragma once
#include "core/system/RunTimeError.h"

#include <QObject>
#include <QTimer>
#include <functional>
#include <memory>
#include <optional>

class ScreenReader : public QObject {
    Q_OBJECT
public:
    explicit ScreenReader(QObject *parent = nullptr);
    ~ScreenReader() override;

    // `read` may throw a RunTimeError: then it has no answer yet.
    template <typename Read, typename Show>
    void ask(Read read, Show show) {
        using Result = std::invoke_result_t<Read>;
        const auto result = std::make_shared<std::optional<Result>>();
        begin([result, read = std::move(read)] { result->emplace(read()); },
              [result, show = std::move(show)] { show(std::as_const(**result)); });
    }
    bool isAsking() const { return m_isAsking; }
    bool isRefused() const { return m_isRefused; } // the server doesn't accept the account any more
    void cancel();                                 // what was asked is not needed any more

    // Drops what waits, and waits for what is being read: between two tests, and at the end of the program,
    // which does it by itself.
    static void finish(int milliseconds = 70'000);

signals:
    // Old states must never look live. Show this text beside them: since when they could not be read again;
    // empty while they are fresh.
    void ageChanged(const QString &text);

private:
    friend class ReaderThread;
    struct Question {
        std::function<void()> read;
        std::function<void()> show;
    };
    void begin(std::function<void()> read, std::function<void()> show);
    void send();
    void take(quint64 number, bool answered, bool isRefused = false);
    void showAge();

    Question m_question;
    quint64 m_number = 0; // of the latest question; older answers are dropped
    bool m_isAsking = false;
    bool m_isOld = false;
    bool m_isRefused = false;
    QDateTime m_answeredAt;
    QTimer m_again;
    QTimer m_patience;
};
