// What all controls have in common, those without a window of their own (timers, menu entries, dialogs,
// image lists) too, and access to properties by name.
#pragma once
#include <QObject>
#include <QPointer>
#include <QString>
#include <QVariant>

namespace ui {

class Form;

constexpr int twipsPerPixel = 15;

class Control {
public:
    explicit Control(QObject *object);
    virtual ~Control() = default;
    Control(const Control &) = delete;
    Control &operator=(const Control &) = delete;

    QObject *object() const { return m_object; }
    // The form that the control stands on; nullptr outside one.
    Form *form() const;

    // Case-sensitive; its first three letters tell the kind.
    QString name() const { return m_object->objectName(); }
    void setName(const QString &name) { m_object->setObjectName(name); }
    virtual QString className() const { return {}; }
    // Place in a control array, -1 outside one.
    int index() const { return m_index; }
    void setIndex(int index) { m_index = index; }
    QString tag() const { return m_tag; }
    void setTag(const QString &tag) { m_tag = tag; }
    virtual QString toolTipText() const { return m_toolTipText; }
    virtual void setToolTipText(const QString &text) { m_toolTipText = text; }
    // The control's own flags, whatever its parents show.
    virtual bool visible() const { return true; }
    virtual bool enabled() const { return true; }

    // Rises with each control that is made.
    quint64 serial() const { return m_serial; }

private:
    QObject *m_object;
    quint64 m_serial;
    int m_index = -1;
    QString m_tag;
    QString m_toolTipText;
};

// Access by the established name ("BackColor"). False and no effect when the control lacks the property or
// refuses the value.
bool getByName(const Control &control, const QString &property, QVariant &value);
// The same for who takes a missing property as an empty value.
QVariant getByName(const Control &control, const QString &property);
bool setByName(Control &control, const QString &property, const QVariant &value);

// Controls of one name told apart by their index; there may be gaps.
template <typename T>
class ControlArray {
public:
    void insert(int index, T *element) {
        element->setIndex(index);
        m_elements.insert(index, element);
    }
    T *remove(int index) { return m_elements.take(index); }
    // nullptr in a gap.
    T *at(int index) const { return m_elements.value(index); }
    T *operator()(int index) const { return at(index); }
    bool contains(int index) const { return m_elements.contains(index); }
    int count() const { return int(m_elements.size()); }
    int lowerBound() const { return m_elements.isEmpty() ? 0 : m_elements.firstKey(); }
    int upperBound() const { return m_elements.isEmpty() ? -1 : m_elements.lastKey(); }
    QList<int> indexes() const { return m_elements.keys(); }
    auto begin() const { return m_elements.cbegin(); }
    auto end() const { return m_elements.cend(); }

private:
    QMap<int, T *> m_elements;
};

} // namespace ui
