// Commands that change much at once: a process gets another id, a copy, or goes, and the queue of the
// monitors is emptied. Each asks first.
#pragma once
#include "console/document/DocumentPart.h"

#include <functional>

namespace console {

class ProcessTools : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    void connectControls() override;

private:
    void renameProcess();
    void copyProcess();
    void deleteProcess();
    void tellDone(const QString &text) const;
    void PurgeMonitorQueue();

    QString entry(const char *box) const;
    bool mayUseIds() const;
    bool run(const QString &failure, const std::function<bool(QString &error)> &work) const;
    QString copyPictures(const QString &former, const QString &now) const;
};

} // namespace console
