#include "console/document/NimbraStatus.h"

#include "console/document/ServiceCards.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "core/db/requireAnswer.h"

using namespace Qt::StringLiterals;

namespace console {

constexpr int card = 4;

void NimbraStatus::connectControls() {
    const auto refresh = [this] {
        if (!m_document.isBusy())
            m_document.perform([this] { RefreshNimbraStatus(); });
    };
    for (const char *control :
         {"lblNimbraStatus", "imgOff(4)", "imgStopped(4)", "imgStarted(4)", "imgWait(4)"})
        connect(&settings::at(m_document, control), &ui::Widget::clicked, this, refresh);
}

void NimbraStatus::RefreshNimbraStatus() {
    auto &label = settings::at<ui::Label>(m_document, "lblNimbraStatus");
    if (!m_document.settingsPages().syncsWithNimbra()) {
        m_document.part<ServiceCards>().show(card, ServiceCards::Stopped);
        label.setCaption(u"Disabled"_s);
        label.setToolTipText({});
        return;
    }
    label.setCaption(u"Checking\r\nstatus..."_s);
    label.repaintNow();
    const QString status = ReadNimbraStatus();
    label.setCaption(status);
    label.setToolTipText(status);
}

QString NimbraStatus::ReadNimbraStatus() {
    try {
        const auto rows = answerTo(u"SELECT Nimbra_Status,Nimbra_Msg FROM %1"_s.arg(sqlTable(u"CONTROL"_s)));
        if (rows->rowCount() == 0)
            return {};
        using enum ServiceCards::State;
        static constexpr ServiceCards::State states[] = {Stopped, Waiting, Stopped, Started};
        const size_t state = rows->text(0, 0).toUInt();
        if (state < std::size(states))
            m_document.part<ServiceCards>().show(card, states[state]);
        return rows->text(0, 1);
    } catch (const RunTimeError &error) {
        return QString::fromUtf8(error.what());
    }
}

} // namespace console
