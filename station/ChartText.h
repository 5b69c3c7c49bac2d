// Writes the drawing commands of a chart: one a line, whole numbers, nothing in a text that would end it.
#pragma once
#include <QPointF>
#include <QRectF>
#include <QString>

class ChartText {
public:
    enum Align { Left, Center, Right };

    void box(const QString &color, const QRectF &place);
    void line(const QString &color, int width, const QList<QPointF> &points);
    // Beside the point, in the middle of its height.
    void text(const QString &color, Align align, QPointF at, const QString &text);
    QByteArray commands() const { return m_commands.toUtf8(); }

private:
    void command(const QString &text) { m_commands += QStringLiteral("ctx.") + text + u';'; }
    void endLine() { m_commands += QStringLiteral("\r\n"); }

    QString m_commands;
};
