// The colour and label of a machine for one view, and the address of its picture.
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtb2.h"
#include "data/machine/OPCEs.h"
#include "data/machine/Oces.h"
#include "data/machine/Tius.h"
#include "data/modMain.h"
#include "data/order/Prod.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"

#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

const QString lineEnd = u"\r\n"_s;

// What a view finds out about a machine.
struct View {
    int color = 0;
    QString line;
};

View currentState(const Macs &state) {
    const int theme = program().device.Theme;
    if (state.Id_TU.isEmpty())
        return {modCommon::GetThemeColor(theme, modCommon::WHITE), {}};
    Tius usage;
    usage.GetRecord(state.Id_TU);
    const int role =
        state.Id_TU == u"FAI" ? int(modCommon::WHITE) : modCommon::TimeUseTypeColorRole(usage.TUType);
    const qint64 minutes = VarnekUtiCommon::StampToDate(state.Id_TUSince).secsTo(Regional::SafeNow()) / 60;
    return {modCommon::GetThemeColor(theme, role), usage.Id + u'-' + usage.DescByLang(program().person.Lang) +
                                                       u" ("_s + QString::number(minutes) + u"m.)"_s};
}

// None where the view has nothing to say about that period. The list of periods begins with the current
// state, which OEE and MTBF don't have.
std::optional<View> indicator(const QString &machine, const QString &product, int periodIndex,
                              int typeIndex) {
    constexpr int seesCosts = 3;
    const int mtbfIndex = VarnekUtiCommon::IsBitSet(program().person.Roles, seesCosts) ? 4 : 2;
    const int period = periodIndex - 1;
    View view;
    if (periodIndex < 0)
        return {};
    if (typeIndex == mtbfIndex && period >= 0) {
        view.color = Mtb2::GetMTBFColor(machine, period);
    } else if (typeIndex == 2 && typeIndex != mtbfIndex) {
        view.color = Oces::MachineGetColor(machine, product, periodIndex, view.line);
    } else if (typeIndex == 3) {
        view.color = OPCEs::MachineGetColor(machine, product, periodIndex, view.line);
    } else if (typeIndex <= 1 && period >= 0) {
        float timeBase = 0;
        QString lastUpdate;
        const float value = Oees::MachineGetOEE(machine, period, typeIndex, timeBase, lastUpdate);
        view.color = modMain::ShowOEELabel(machine, product, value, timeBase, typeIndex, view.line);
    } else {
        return {};
    }
    return view;
}

// How far an order is, in the way its product is counted.
QString progressText(const sche &order, bool inPercent) {
    if (order.Target == 0)
        return {};
    const double progress = order.Qt / order.Target;
    return u" ("_s +
           (inPercent ? Regional::SafeFormatNumber(progress * 100, 0) + u'%'
                      : Regional::SafeFormatNumber(progress, 3)) +
           u')';
}

QString onOneLine(QString text, int longest) {
    text.replace(lineEnd, u" "_s).replace(u'\n', u' ').replace(u'\r', u' ');
    return text.size() > longest ? text.left(longest - 3) + u"..."_s : text;
}

QString shortTime(const QString &stamp) {
    return modCommon::DateToShortText(VarnekUtiCommon::StampToDate(stamp));
}

} // namespace

QString Mach::ImgURL() const {
    const CompanyState &company = program().company;
    return company.WebServerUrl + u"/tarskz9/img/"_s + company.CurrentCompanyId + u"/Mach_"_s +
           QString::fromLatin1(QUrl::toPercentEncoding(Id)) + u'_' +
           QString::fromLatin1(QUrl::toPercentEncoding(Img));
}

QString Mach::VisLabelSimple() const {
    const QStringList lines = VisLabel.split(lineEnd);
    return lines.value(3) + u": "_s + lines.value(0);
}

void Mach::MachineColorForPeriod(int periodIndex, int typeIndex) {
    Macs state;
    const bool hasState = state.GetRecordById(Id);
    const bool isCurrentState = periodIndex == 0 && (typeIndex == 0 || typeIndex == 1);
    const std::optional<View> view =
        isCurrentState ? currentState(state) : indicator(Id, state.Id_Prod, periodIndex, typeIndex);
    if (view)
        VisColor = view->color;
    const OrderInfo order =
        OrderCurrentInfo(hasState ? &state : nullptr, {.showResultIfNoOrder = true, .commentMaxLength = 70});
    VisToolTip = order.toolTip;
    VisLabel = QStringList{Id + u'-' + Desc, order.label1, order.label2, view ? view->line : QString()}.join(
        lineEnd);
}

Mach::OrderInfo Mach::OrderCurrentInfo(const Macs *state, const OrderInfoOptions &options) const {
    const Macs noState;
    const Macs &now = state ? *state : noState;
    const QString machine = state ? state->Id : Id;
    Prod product;
    product.GetRecord(now.Id_Prod);
    const QString productText = product.DescByLang(program().person.Lang);

    OrderInfo info;
    sche order;
    QString orderId;
    if (LimProdToSche != 0) {
        info.withoutOrderId = !order.ProcessHasOrderInStatus(machine, Scst::Working);
        orderId = order.OrderId;
        if (!info.withoutOrderId && (order.Comment.isEmpty() || options.showOrderId))
            info.label1 = orderId + u": "_s;
    } else if (!now.PN.isEmpty()) {
        info.label1 = now.PN + u": "_s;
        order.GetCurrentInfoByOrderIdAndProcess(now.PN, machine);
    } else {
        info.withoutOrderId = true;
        if (options.showResultIfNoOrder && state)
            info.label1 = now.Id_Prod + u'-' + productText;
    }
    info.toolTip = order.Comment.isEmpty() ? productText : order.Comment;
    if (info.withoutOrderId)
        return info;

    info.label1 += info.toolTip.isEmpty() ? orderId : onOneLine(info.toolTip, options.commentMaxLength);
    info.label1 += progressText(order, product.InPct != 0);
    if (!options.onlyInOneLine && !order.DueDate.isEmpty() && state)
        info.label2 = shortTime(now.PNSince) + u" -> "_s + shortTime(order.DueDate);
    return info;
}
