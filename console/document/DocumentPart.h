// A piece of the document that does more than show options: a page, or something on one. Its class joins with
// a line in documentParts.cpp, and others reach it with frmDocument::part.
//
// What it is told comes within a command of the document (frmDocument::perform): the company has its turn,
// and an error ends in the status bar.
#pragma once
#include <QObject>

namespace console {

class frmDocument;

class DocumentPart : public QObject {
    Q_OBJECT
public:
    explicit DocumentPart(frmDocument &document) : m_document(document) {}

    // Once, when all controls of the document are there. Buttons: frmDocument::addCommand.
    virtual void connectControls() {}
    // The settings were read: after opening, and with F5.
    virtual void settingsRead() {}
    // Has come to the front, or was chosen once more.
    virtual void pageShown(int /*page*/) {}
    // While the activity page is shown: at first, and every five seconds.
    virtual void refreshActivity() {}
    // May ask. False keeps the document open.
    virtual bool mayClose() { return true; }

protected:
    frmDocument &m_document;
};

using DocumentParts = std::vector<std::unique_ptr<DocumentPart>>;
DocumentParts partsOf(frmDocument &document);

} // namespace console
