// An entry for one or several lines.
#pragma once
#include "platform/ui/Label.h"

class QLineEdit;
class QPlainTextEdit;

namespace ui {

enum ScrollBars { NoBars = 0, HorizontalBar = 1, VerticalBar = 2, BothBars = 3 };

class TextBox : public Widget {
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText)
    Q_PROPERTY(QString value READ text WRITE setText)
    Q_PROPERTY(int selStart READ selStart WRITE setSelStart)
    Q_PROPERTY(int selLength READ selLength WRITE setSelLength)
    Q_PROPERTY(QString selText READ selText WRITE setSelText)
    Q_PROPERTY(int maxLength READ maxLength WRITE setMaxLength)
    Q_PROPERTY(bool locked READ locked WRITE setLocked)
    Q_PROPERTY(QString passwordChar READ passwordChar WRITE setPasswordChar)
    Q_PROPERTY(bool multiLine READ multiLine WRITE setMultiLine)
    Q_PROPERTY(bool wordWrap READ wordWrap WRITE setWordWrap)
    Q_PROPERTY(int alignment READ alignment WRITE setAlignment)

public:
    explicit TextBox(QWidget *parent = nullptr);

    // Lines end in CR LF.
    QString text() const;
    void setText(const QString &text);
    QString value() const { return text(); }
    void setValue(const QString &text) { setText(text); }

    // From 0; a line end counts as one character.
    int selStart() const;
    void setSelStart(int position);
    int selLength() const;
    void setSelLength(int length);
    QString selText() const;
    void setSelText(const QString &text);

    // Limits typing and pasting only; 0 is no limit.
    int maxLength() const { return m_maxLength; }
    void setMaxLength(int length) { m_maxLength = length; }
    // No typing; focus, selection and clicks go on.
    bool locked() const { return m_locked; }
    void setLocked(bool on);
    QString passwordChar() const { return m_passwordChar; }
    void setPasswordChar(const QString &character);
    bool multiLine() const { return m_lines != nullptr; }
    void setMultiLine(bool on);
    bool wordWrap() const { return m_wordWrap; }
    void setWordWrap(bool on);
    void setScrollBars(int bars);
    int alignment() const { return m_alignment; }
    void setAlignment(int alignment);
    // The next press selects the whole text, as the one that brings the focus does: something is wrong with
    // it, and it is typed anew.
    void selectAtNextPress() { m_isToBeReplaced = true; }
    // Pale text that says what belongs into the empty box.
    void setPlaceholder(const QString &text);

signals:
    void changed();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void refreshLook() override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void makeLine();
    void makeLines();
    void placeInner();
    void onTextChanged();
    void joinPastedCells();
    void cutTyped(int position, int added);

    QLineEdit *m_line = nullptr;
    QPlainTextEdit *m_lines = nullptr;
    int m_maxLength = 0;
    int m_lengthBefore = 0;
    bool m_byCode = false;
    bool m_locked = false;
    bool m_wordWrap = true;
    int m_alignment = TextLeft;
    int m_bars = VerticalBar;
    QString m_passwordChar;
    QString m_placeholder;
    QString m_told;
    int m_keptStart = 0; // of the selection, while another window has the keyboard
    int m_keptLength = 0;
    bool m_selectsAll = false; // by the press that is going on
    bool m_isToBeReplaced = false;
};

} // namespace ui
