// The label of a machine and of the order it works on, and the address of its picture.
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/machine/MachineView.h"
#include "data/order/Prod.h"
#include "data/order/sche.h"
#include "platform/http.h"

using namespace Qt::StringLiterals;

namespace {

// MachineView::showIn joins the lines of VisLabel with the same characters; VisLabelSimple can
// take them apart only as long as both agree.
const QString lineEnd = u"\r\n"_s;

// How far an order is, in the way its product is counted.
QString progressText(const sche &order, bool inPercent) {
    // Without a target there is no share to show, and the division below would be by zero.
    if (order.Target == 0)
        return {};
    // Not limited to 1: a quantity of 150 for a target of 120 gives 1.25, shown as 125 % or as the
    // plain ratio.
    const double progress = order.Qt / order.Target;
    return u" ("_s +
           (inPercent ? Regional::SafeFormatNumber(progress * 100, 0) + u'%'
                      : Regional::SafeFormatNumber(progress, 3)) +
           u')';
}

QString onOneLine(QString text, int longest) {
    // The pair goes first, as it would otherwise become two spaces.
    text.replace(lineEnd, u" "_s).replace(u'\n', u' ').replace(u'\r', u' ');
    // The dots count towards the length: with 70 allowed, a text of 80 keeps 67 characters and
    // gets three dots. The limit must therefore be at least 3.
    return text.size() > longest ? text.left(longest - 3) + u"..."_s : text;
}

QString shortTime(const QString &stamp) {
    return modCommon::DateToShortText(VarnekUtiCommon::StampToDate(stamp));
}

} // namespace

QString Mach::ImgURL() const {
    const CompanyState &company = program().company;
    return company.WebServerUrl + u"/tarskz9/img/"_s + company.CurrentCompanyId + u"/Mach_"_s +
           http::encoded(Id) + u'_' + http::encoded(Img);
}

QString Mach::VisLabelSimple() const {
    const QStringList lines = VisLabel.split(lineEnd);
    return lines.value(3) + u": "_s + lines.value(0);
}

void Mach::MachineColorForPeriod(int periodIndex, int typeIndex) {
    ColorMachines({this, 1}, periodIndex, typeIndex);
}

void Mach::ColorMachines(std::span<Mach> machines, int periodIndex, int typeIndex) {
    // One view serves all the machines, so their records are read together and not anew in each
    // turn of the loop.
    const MachineView view(machines, periodIndex, typeIndex);
    for (Mach &machine : machines)
        view.showIn(machine);
}

Mach::OrderInfo Mach::OrderCurrentInfo(const Macs *state, const OrderInfoOptions &options) const {
    Prod product;
    if (state)
        product.GetRecord(state->Id_Prod);
    // Without a state the product stays empty and no number is given, so orderAt can find an order
    // only for a machine that is limited to orders, namely the one being worked on.
    return DescribeOrder(state, product, MachineView::orderAt(*this, state ? state->PN : QString()), options);
}

Mach::OrderInfo Mach::DescribeOrder(const Macs *state, const Prod &product, const sche &order,
                                    const OrderInfoOptions &options) const {
    const QString productText = product.DescByLang(program().person.Lang);
    OrderInfo info;
    QString orderId;
    // A limited machine goes by the order that was found; any other goes by the number in its
    // state, even if no such order was read. With order A12, the comment "Blue caps" and a
    // quantity of 30 for a target of 120, a limited machine shows "Blue caps (25%)" if the product
    // is counted in percent, and "A12: " before it if showOrderId is set.
    if (LimProdToSche != 0) {
        info.withoutOrderId = order.Id.isEmpty();
        orderId = order.OrderId;
        if (!info.withoutOrderId && (order.Comment.isEmpty() || options.showOrderId))
            info.label1 = orderId + u": "_s;
    } else if (state && !state->PN.isEmpty()) {
        info.label1 = state->PN + u": "_s;
    } else {
        info.withoutOrderId = true;
        if (options.showResultIfNoOrder && state)
            info.label1 = state->Id_Prod + u'-' + productText;
    }
    info.toolTip = order.Comment.isEmpty() ? productText : order.Comment;
    if (info.withoutOrderId)
        return info;

    info.label1 += info.toolTip.isEmpty() ? orderId : onOneLine(info.toolTip, options.commentMaxLength);
    info.label1 += progressText(order, product.InPct != 0);
    // The state is needed for the start, the order for the end; without either there is no second
    // line.
    if (!options.onlyInOneLine && !order.DueDate.isEmpty() && state)
        info.label2 = shortTime(state->PNSince) + u" -> "_s + shortTime(order.DueDate);
    return info;
}
