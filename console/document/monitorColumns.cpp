#include "console/document/monitorColumns.h"

#include "console/document/monitorWords.h"
#include "platform/clock.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace console {

using Column = ui::ListView::Column;

std::vector<Column> monitorColumns(const QList<Moni> &monitors) {
    const auto by = [&monitors](auto member) {
        return [=, &monitors](int a, int b) { return monitors[a].*member < monitors[b].*member; };
    };
    const auto text = [&](const char *caption, int width, QString Moni::*member) {
        return Column{.caption = QString::fromLatin1(caption), .width = width, .text = [=, &monitors](int i) {
                          return monitors[i].*member;
                      }};
    };
    const auto value = [&](const char *caption, int width, QString Moni::*member) {
        Column column = text(caption, width, member);
        column.isNumber = true;
        return column;
    };
    const auto stamp = [&](const char *caption, QString Moni::*member) {
        const auto shown = [=, &monitors](int i) {
            const QDateTime time = VarnekUtiCommon::StampToDate(monitors[i].*member);
            return time == clockwork::emptyDate() ? QString() : localform::dateText(time);
        };
        return Column{QString::fromLatin1(caption), 136, shown, by(member)};
    };
    const auto number = [&](const char *caption, int width, auto member, bool isAtRight = true) {
        const auto shown = [=, &monitors](int i) {
            return localform::numberText(double(monitors[i].*member));
        };
        return Column{QString::fromLatin1(caption), width, shown, by(member), isAtRight};
    };
    const auto flag = [&](const char *caption, int width, auto member) {
        return number(caption, width, member, false);
    };
    // A number that stands for an entry of a list.
    const auto word = [&](const char *caption, int width, auto wordOf) {
        return Column{.caption = QString::fromLatin1(caption), .width = width, .text = [=, &monitors](int i) {
                          return wordOf(monitors[i]);
                      }};
    };
    return {
        {u"Id"_s, 42, [&monitors](int i) { return u"%1"_s.arg(monitors[i].Id, 4, 10, QChar(u'0')); },
         by(&Moni::Id)},
        text("Host", 50, &Moni::Host),
        text("Device", 68, &Moni::Id_Devi),
        text("Server", 66, &Moni::OpcServer),
        word("Method", 68, [](const Moni &one) { return vendorNames()[GetVendorIndex(one.Id_Vendor)]; }),
        text("URL", 38, &Moni::URL),
        text("EndPoint", 62, &Moni::DCOM),
        text("Topic", 48, &Moni::Topic),
        text("Item", 76, &Moni::Item),
        word("Type", 54, [](const Moni &one) { return signalKinds().value(one.SType - 1); }),
        text("Description", 76, &Moni::Desc),
        text("Proc.", 46, &Moni::Id_Mach),
        number("Qn", 32, &Moni::Qn),
        text("Cons.Type", 76, &Moni::Id_CoTy),
        word("PType", 86, [](const Moni &one) { return signalTypes().value(one.PType); }),
        number("Threshold", 74, &Moni::MinSpeed),
        number("Min. Cycle", 76, &Moni::MinCycle),
        flag("Reset", 48, &Moni::Reset),
        number("Every", 48, &Moni::ResetEv),
        text("Program", 64, &Moni::Id_Prog),
        text("Measure", 64, &Moni::Id_Meas),
        flag("Active", 50, &Moni::Trace),
        flag("DB", 32, &Moni::StoreDB),
        text("Val. to Write", 88, &Moni::ValWrite),
        stamp("Req. to Write", &Moni::UpdWrite),
        stamp("Written", &Moni::UpdWritten),
        value("Val", 64, &Moni::Val),
        stamp("Updated", &Moni::Upd),
        number("mls", 40, &Moni::mls),
        stamp("Ref.", &Moni::LastRef),
        value("Val. Sent", 70, &Moni::ValSent),
        stamp("Upd. Sent", &Moni::UpdSent),
        number("mls Sent", 64, &Moni::mlsSent),
        flag("UDL", 40, &Moni::ToUDL),
        stamp("Since", &Moni::Since),
        flag("SendDesc", 70, &Moni::SendDesc),
        text("Indic.", 56, &Moni::ResSuff),
        flag("Event", 48, &Moni::Id_Even),
        number("Deadband", 72, &Moni::Deadband),
        flag("Delay", 48, &Moni::Delay),
        text("User", 70, &Moni::User),
    };
}

} // namespace console
