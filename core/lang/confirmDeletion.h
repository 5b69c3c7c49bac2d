// The question before something is deleted.
#pragma once
#include <QStringList>

namespace VarnekLan {

// True: the person wants what bears these names to be deleted. Each is an id and what it is called, or
// whatever else people know it by.
bool ConfirmsDeletion(const QStringList &names);
// Lines for such a question: as many names, and as much of each, as people read before they answer.
QString FirstNames(const QStringList &names);

} // namespace VarnekLan
