#include "core/ui/pictures.h"
#include "core/common/modCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/system/upload.h"
#include "platform/ui/PictureBox.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {

namespace {

bool upload(const QString &path, const QString &storedName) {
    constexpr auto taken = "[0]"_L1;
    QString reply;
    if (!modMain::UploadFile(path, storedName, reply)) {
        VarnekLan::ShowMessage(u"FileNotTransferred"_s);
        return false;
    }
    const bool isTaken = reply.startsWith(taken);
    const QString text = reply.mid(taken.size());
    if (!isTaken || !text.isEmpty()) // else the picture shows it
        showNotice(VarnekLan::GetMessageText(u"Result"_s, text));
    return isTaken;
}

} // namespace

QString ChooseImageFile(ui::FileDialog *dialog, QString &folder) {
    dialog->setFileName({});
    dialog->setFilter(
        u"(*.jpg)|*.jpg|(*.JPG)|*.JPG|(*.JPEG)|*.jpeg|(*.pjpeg)|*.pjpeg|(*.bmp)|*.bmp|(*.gif)|*.gif"_s);
    dialog->setInitDir(folder);
    dialog->showOpen();
    const QString path = dialog->fileName();
    if (path.isEmpty())
        return {};
    const QString name = modCommon::FileNameOfPath(path, true);
    if (name.contains(u'_') || name.contains(u' ')) {
        VarnekLan::ShowMessage(u"FileNameNotAllowed"_s);
        return {};
    }
    if (!LoadImageFile(path))
        return {};
    folder = modCommon::FolderOfPath(path);
    return path;
}

bool StoreImageFile(const QString &path, const QString &table, const QString &recordIds) {
    const QString extension = path.section(u'.', -1);
    bool isTaken = false;
    for (const QString &record : recordIds.split(u',', Qt::SkipEmptyParts))
        isTaken = upload(path, modCommon::JoinKeyParts(table, record, extension)) || isTaken;
    return isTaken;
}

bool LoadImageFile(const QString &path, QSize *size) {
    const QPixmap picture = ui::loadPixmap(path);
    if (picture.isNull()) {
        VarnekLan::ShowMessage(u"NoPicture"_s);
        return false;
    }
    if (size)
        *size = picture.size();
    return true;
}

bool DeleteImage(const QString &table, const QString &recordId, const QString &extension, QString &error) {
    if (modMain::DeleteFile(modCommon::JoinKeyParts(table, recordId, extension), error))
        return true;
    VarnekLan::ShowMessage(u"79"_s, error);
    return false;
}

void CopyImage(const QString &table, const QString &formerId, const QString &recordId,
               const QString &extension) {
    const QString file = modMain::DownloadImage(modCommon::JoinKeyParts(table, formerId, extension));
    QString reply;
    if (!file.isEmpty())
        modMain::UploadFile(file, modCommon::JoinKeyParts(table, recordId, extension), reply);
}

} // namespace modGUI_Uti
