/*
 * Runs a screen's read on one background thread and brings the outcome back to the main thread.
 * begin keeps both functions, send queues the read under a new number, and the reader thread posts
 * the outcome to take, which shows the result or starts the timer that sends again. Only the
 * answer with the latest number counts, so a newer question or cancel outdates whatever is still
 * on its way. With local copies the read runs on the asking side, from its event loop. The queue
 * and the thread's two flags are touched under m_lock.
 */
#include "core/db/ScreenReader.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/sides.h"

#include <QCoreApplication>
#include <QPointer>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

// A std::exception that left the reader's thread function would end the program; here it becomes
// "no answer", which take follows with another try.
bool hasRead(const std::function<void()> &read) {
    try {
        read();
        return true;
    } catch (const std::exception &failure) {
        qWarning().noquote() << "Read for a screen:" << failure.what();
        return false;
    }
}

constexpr int againMs = 2'000;     // after a question without an answer
constexpr int patienceMs = 10'000; // from then on what is shown counts as old

} // namespace

// The one thread that reads for all screens, question by question.
class ReaderThread {
public:
    static ReaderThread &instance() {
        static auto *thread = new ReaderThread; // it may outlive the static objects
        return *thread;
    }

    struct Question {
        QPointer<ScreenReader> asker;
        quint64 number;
        sides::Copy copies;
        std::function<void()> read;
    };

    void add(Question question) {
        const std::scoped_lock lock(m_lock);
        // At most one question per screen waits, so a screen that asks faster than the reader
        // answers can't lengthen the queue.
        drop(question.asker);
        m_waiting.push_back(std::move(question));
        // True for the first question, and again after end() has joined the thread, so reading can
        // go on after a finish().
        if (!m_thread.joinable()) {
            // Before the program's static objects go, which the thread uses.
            constexpr int longestFarewell = 2000;
            qAddPostRoutine([] { ScreenReader::finish(longestFarewell); });
            m_isEnding = false;
            m_isRunning = true;
            m_thread = std::thread([this] { run(); });
        }
        m_wake.notify_one();
    }
    void remove(const ScreenReader *asker) {
        const std::scoped_lock lock(m_lock);
        drop(asker);
    }
    void end(int milliseconds) {
        std::unique_lock lock(m_lock);
        m_waiting.clear();
        m_isEnding = true;
        m_wake.notify_one();
        // Waiting gives up m_lock, which run() needs to report its end. Where no thread ever
        // started, the condition holds at once.
        const bool hasEnded =
            m_ended.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return !m_isRunning; });
        lock.unlock();
        if (m_thread.joinable())
            hasEnded ? m_thread.join() : m_thread.detach();
    }

private:
    void drop(const ScreenReader *asker) {
        std::erase_if(m_waiting, [asker](const Question &one) { return one.asker == asker; });
    }

    void run() {
        sides::becomeReader();
        for (;;) {
            std::unique_lock lock(m_lock);
            m_wake.wait(lock, [this] { return m_isEnding || !m_waiting.empty(); });
            // Leaving the loop also destroys its lock; otherwise locking the same mutex again
            // below would block for ever.
            if (m_isEnding)
                break;
            const Question question = std::move(m_waiting.front());
            m_waiting.pop_front();
            // Unlocked while reading, so that add and remove don't hold up a window for the length
            // of a query.
            lock.unlock();
            answer(question);
        }
        edb().TerminateWin();
        const std::scoped_lock lock(m_lock);
        m_isRunning = false;
        m_ended.notify_one();
    }

    static void answer(const Question &question) {
        question.copies();
        const bool answered = read(question);
        // Posted to the application object because the asker may be gone by then; the QPointer is
        // tested in the main thread. The captures are evaluated here, so isRefused and takeTold
        // are still called on the reader's thread.
        QMetaObject::invokeMethod(
            QCoreApplication::instance(),
            [asker = question.asker, number = question.number, answered,
             isRefused = !answered && edb().isRefused(), told = sides::takeTold()] {
                for (const auto &action : told)
                    action();
                if (asker)
                    asker->take(number, answered, isRefused);
            },
            Qt::QueuedConnection);
    }

    static bool read(const Question &question) {
        const CompanyState &company = program().company;
        if (!edb().ConnectToRead(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId))
            return false;
        const Answers answers;
        return hasRead(question.read) && answers.areAll();
    }

    std::mutex m_lock;
    std::condition_variable m_wake;
    std::deque<Question> m_waiting;
    std::condition_variable m_ended;
    bool m_isEnding = false;
    bool m_isRunning = false;
    std::thread m_thread;
};

ScreenReader::ScreenReader(QObject *parent)
    : QObject(parent), m_answeredAt(Regional::SafeNow()), m_again(this), m_patience(this) {
    for (QTimer *timer : {&m_again, &m_patience})
        timer->setSingleShot(true);
    connect(&m_again, &QTimer::timeout, this, &ScreenReader::send);
    connect(&m_patience, &QTimer::timeout, this, &ScreenReader::showAge);
}

ScreenReader::~ScreenReader() {
    ReaderThread::instance().remove(this);
}

void ScreenReader::begin(std::function<void()> read, std::function<void()> show) {
    m_question = {std::move(read), std::move(show)};
    m_isAsking = true;
    // A newer question doesn't restart the patience: asked at 0 s and again at 6 s without an
    // answer, the age appears at 10 s, not at 16 s.
    if (!m_patience.isActive())
        m_patience.start(patienceMs);
    send();
}

void ScreenReader::send() {
    m_again.stop();
    ++m_number;
    // Local copies answer at once, and only this side has them.
    if (edb().BolOnlyOffline()) {
        // Queued, so that show is never called before ask has returned.
        QMetaObject::invokeMethod(
            this,
            [this, number = m_number] {
                if (number != m_number || !m_isAsking)
                    return;
                const auto read = m_question.read; // which may let events run, and one of them ask anew
                take(number, hasRead(read));
            },
            Qt::QueuedConnection);
        return;
    }
    ReaderThread::instance().add({this, m_number, sides::copies(), m_question.read});
}

void ScreenReader::take(quint64 number, bool answered, bool isRefused) {
    if (number != m_number || !m_isAsking)
        return;
    m_isRefused = isRefused;
    // The question and m_isAsking stay, so send can repeat it after 2 s. The patience timer covers
    // a read that doesn't come back at all.
    if (!answered) {
        showAge();
        m_again.start(againMs);
        return;
    }
    m_isAsking = false;
    m_patience.stop();
    m_answeredAt = Regional::SafeNow();
    if (std::exchange(m_isOld, false))
        emit ageChanged({});
    const auto show = std::exchange(m_question, {}).show; // which may ask anew
    show();
}

void ScreenReader::showAge() {
    // The signal goes out once per stale spell, however many retries fail.
    if (!std::exchange(m_isOld, true))
        emit ageChanged(
            VarnekLan::GetMessageText(u"NotUpdatedSince"_s, modCommon::DateToShortText(m_answeredAt)));
}

void ScreenReader::cancel() {
    // remove() reaches only a question that still waits; the new number makes take drop one that
    // is already being read.
    ++m_number;
    m_isAsking = false;
    m_again.stop();
    m_patience.stop();
    m_question = {};
    if (std::exchange(m_isOld, false))
        emit ageChanged({});
    ReaderThread::instance().remove(this);
}

void ScreenReader::finish(int milliseconds) {
    ReaderThread::instance().end(milliseconds);
}
