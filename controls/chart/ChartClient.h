// The chart of what a machine did and made in a period. The web server draws it: it answers with drawing
// commands, which are carried out on a picture box. Nobody waits: the chart appears when it has come.
#pragma once
#include "platform/http.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/Timer.h"

// What to draw; the numbers are those of the main window's lists.
struct ChartRequest {
    QString address; // of the page
    QString serverIp;
    int serverPort = 0;
    QString company;
    QString user;
    QString process; // machine
    QString from;    // stamps
    QString to;
    int view = 0;
    QString consumptionType;
    int period = 0;
    QString device;

    bool operator==(const ChartRequest &) const = default;
};

class ChartClient : public QObject {
    Q_OBJECT
public:
    explicit ChartClient(QObject *parent = nullptr);

    void Initialize(ui::PictureBox *picture) { m_picture = picture; }
    // Nothing while the same chart is on its way. Another one takes its place.
    void Request(const ChartRequest &request);
    bool ProcessingStill() const { return m_asked.has_value(); }
    // Seconds since the last answer; none after Reset(), and when the picture has a new size or colour.
    std::optional<qint64> age() const;
    void Reset();

    // Draws what the commands say. One that can't be read ends the drawing with its error.
    void Paint(const QString &commands);

signals:
    void finished(); // an answer, or why there is none, has been drawn

protected:
    // Behind the chart.
    virtual int background() const { return m_picture->backColor(); }
    // Stands there until it comes.
    virtual QString waitingText() const { return QStringLiteral("Updating..."); }
    virtual QString noServerText() const { return QStringLiteral("No connection"); }

private:
    struct Asked {
        ChartRequest request;
        QSize size;
        qint64 at; // tick count
    };

    QString addressOf(const ChartRequest &request) const;
    void look();
    QString failure() const;
    void clear();
    void showMessage(const QString &text);
    void execute(const QString &command);
    void write(const QString &arguments);
    void writeText(const QString &text, double x, double y);

    QPointer<ui::PictureBox> m_picture;
    http::BackgroundGet m_http;
    ui::Timer m_poll;
    std::optional<Asked> m_asked;
    struct Answered {
        qint64 at; // tick count
        QSize size;
        int background;
    };
    std::optional<Answered> m_answered;
    struct Subject {
        ChartRequest request; // without its time
        QSize size;
        bool operator==(const Subject &) const = default;
    };
    std::optional<Subject> m_subject; // of what is on the picture

    // Of the drawing; the alignment outlasts it.
    bool m_isTurned = false;
    QPointF m_origin; // of texts that read downwards
    QString m_align;
    QString m_baseline;
};
