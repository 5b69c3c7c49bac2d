// An add-on library as a customer would deliver it: answers by what it is asked to do.
#include <QString>
#include <stdexcept>

using namespace Qt::StringLiterals;

extern "C" Q_DECL_EXPORT bool Main(const QString &component, const QString &argument, QString &message) {
    if (argument.startsWith(u"fail"_s))
        throw std::runtime_error("broken");
    message = component + u'/' + argument;
    return !argument.startsWith(u"refuse"_s);
}
