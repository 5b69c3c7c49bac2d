/*
 * Numbers the controls, finds the form a control stands on, and reads and writes properties by
 * name through Qt's meta-object. Both directions look names up in propertyOf(), so they accept the
 * same set of names.
 */
#include "platform/ui/Control.h"
#include "platform/ui/Form.h"

#include <QMetaProperty>

namespace ui {

namespace {

// Only what our classes declare: what Qt adds of its own is no property of a control.
QMetaProperty propertyOf(const Control &control, const QString &name) {
    const QMetaObject *meta = control.object()->metaObject();
    QByteArray declared = name.toLatin1();
    // Only the first letter is adapted: "BackColor" finds backColor, but "backcolor" finds
    // nothing.
    if (!declared.isEmpty())
        declared[0] = char(std::tolower(declared[0]));
    // For widgets the allowed range begins with the first property of Widget itself, for other
    // objects behind those of QObject, which shuts out objectName. An unknown name gives -1 and
    // fails the same comparison.
    const int at = meta->indexOfProperty(declared);
    const int firstOwn = control.object()->isWidgetType() ? Widget::staticMetaObject.propertyOffset()
                                                          : QObject::staticMetaObject.propertyCount();
    return at < firstOwn ? QMetaProperty() : meta->property(at);
}

} // namespace

Control::Control(QObject *object) : m_object(object) {
    static quint64 last = 0;
    m_serial = ++last;
}

Form *Control::form() const {
    // The search begins with the object itself, so a form finds itself.
    for (QObject *object = m_object; object; object = object->parent()) {
        if (auto *form = qobject_cast<Form *>(object))
            return form;
    }
    return nullptr;
}

bool getByName(const Control &control, const QString &property, QVariant &value) {
    const QMetaProperty found = propertyOf(control, property);
    if (!found.isValid())
        return false;
    value = found.read(control.object());
    return true;
}

QVariant getByName(const Control &control, const QString &property) {
    QVariant value;
    getByName(control, property, value);
    return value;
}

bool setByName(Control &control, const QString &property, const QVariant &value) {
    const QMetaProperty found = propertyOf(control, property);
    // A property without a WRITE function, such as listCount of a combo box, makes write() return
    // false.
    return found.isValid() && found.write(control.object(), value);
}

} // namespace ui
