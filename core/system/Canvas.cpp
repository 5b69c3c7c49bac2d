/*
 * Turns drawing calls into JavaScript for a web page. Lines, rectangles, texts and ellipses are
 * appended to m_body as finished statements with the pen, brush and font of that moment, so a
 * setter affects only what is drawn after it. Rectangles also enter their area and link into an
 * array of the page, which its mouse handler searches. CanvasScript() puts the frame around it
 * all: the code that makes the canvas, the picture if there is one, and the end. Reset() comes
 * first, since font and pen patterns start empty.
 */
#include "core/system/Canvas.h"
#include "core/common/modClient.h"
#include "core/system/RunTimeError.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

const QString LineEnd = u"\r\n"_s;

// A text inside single quotes of a script that itself stands in a page.
QString quoted(QString text) {
    // Backslashes must be doubled first, or those added for the quotes would be doubled as well:
    // it's becomes 'it\'s'.
    text.replace(u'\\', u"\\\\"_s).replace(u'\'', u"\\'"_s);
    // A "</script>" within the text would end the script block of the page; a raw line break would
    // end the string.
    text.replace(u"</"_s, u"<\\/"_s).replace(u'\r', u"\\r"_s).replace(u'\n', u"\\n"_s);
    return u'\'' + text + u'\'';
}

QString commaList(std::initializer_list<int> numbers) {
    QStringList texts;
    for (const int number : numbers)
        texts.append(QString::number(number));
    return texts.join(u',');
}

QString rgbList(int color) {
    const auto [red, green, blue] = modClient::ColorToRGB(color);
    return commaList({red, green, blue});
}

// The canvas context keeps its shadow between calls. Lines, rectangles and texts therefore set an
// empty one, or they would inherit that of an ellipse drawn before.
QString shadow(int offset, int blur, const QString &opacity) {
    return u"ctx.shadowOffsetX=%1;ctx.shadowOffsetY=%1;ctx.shadowBlur=%2;ctx.shadowColor='rgba(0,0,0,%3)';"_s
        .arg(offset)
        .arg(blur)
        .arg(opacity);
}

// Makes the canvas; "@1" width, "@2" height, "@3" the element that receives it.
constexpr QStringView ScriptStart =
    u"<script language='javascript'>\n"
    "var canvas = document.createElement('canvas');canvas.id = 'path';canvas.width = @1;canvas.height = @2;"
    "var res = document.getElementById(@3);res.appendChild(canvas); "
    "if(RGraph.isOld){ /*G_vmlCanvasManager.initElement(canvas);*/ }\n"
    "var m_array = new Array();\n"
    "var m_rect = new Array();\n"
    "var mouse_down = function(event) {\n"
    "var coords = {}, totalOffsetX = 0,totalOffsetY = 0;currentElement = this;\n"
    "if (event.offsetX !== undefined && event.offsetY !== undefined) { // Chrome & IE9+\n"
    "coords = {x:event.offsetX, y:event.offsetY};\n"
    "} else {\n"
    "do{\n"
    "totalOffsetX += currentElement.offsetLeft - currentElement.scrollLeft;\n"
    "totalOffsetY += currentElement.offsetTop - currentElement.scrollTop;\n"
    "} while(currentElement = currentElement.offsetParent);\n"
    "coords = {x: (event.pageX - totalOffsetX), y: (event.pageY - totalOffsetY)};\n"
    "}\n"
    "\n"
    "    for (var i=0; i<m_array.length; i++) {\n"
    "        if ((coords.x>m_array[i][0]) && (coords.x<m_array[i][0]+m_array[i][2])) {\n"
    "            if ((coords.y>m_array[i][1]) && (coords.y<m_array[i][1]+m_array[i][3])) {\n"
    "                if (m_array[i][4]!='') { gotoPanel('','',(m_array[i][4]).split('-')[2] +'{' + "
    "(m_array[i][4]).split('-')[0] + '}'); }\n"
    "            }\n"
    "        }\n"
    "    }\n"
    "}\n"
    "\n"
    "if(!RGraph.isOld){\n"
    "canvas.addEventListener('mousedown', mouse_down);\n"
    "}\n"
    "if(canvas && canvas.getContext('2d')){\n"
    "var ctx=canvas.getContext('2d');\n";

// Closes the block that ScriptStart leaves open. The page itself must supply canvasWarning(),
// gotoPanel() and RGraph.
constexpr QStringView ScriptEnd = u"\n"
                                  "} else {\n"
                                  "canvasWarning();\n"
                                  "}\n"
                                  "</script>\n";

} // namespace

void Canvas::Reset() {
    // The place in this list is the number of the pen pattern, so the order must stay.
    m_dashScripts = {u"ctx.setLineDash([]);"_s, u"ctx.setLineDash([5]);"_s, u"ctx.setLineDash([1,4]);"_s,
                     u"ctx.setLineDash([5,5,1,4]);"_s, u"ctx.setLineDash([5,5,1,4,1,4]);"_s};
    m_dashScript.clear();
    m_brushColor = u"none"_s;
    m_fillOpacity = 0;
    m_fontName = u"Trebuchet MS"_s;
    m_fontSize = 18;
    m_penColor = u"#000000"_s;
    m_penWidth = 0;
}

void Canvas::setBrushColor(int color) {
    if (color == -1)
        return;
    // Kept in two forms that must change together: ellipses take the HTML colour, rectangles the
    // three numbers, to which they add the opacity.
    m_brushColor = modClient::ColorToHtml(color);
    m_brushRgb = rgbList(color);
}

int Canvas::PenColor() const {
    return m_penColor.isEmpty() ? 0 : modClient::HtmlToColor(m_penColor);
}

void Canvas::setPenColor(int color) {
    m_penColor = modClient::ColorToHtml(color);
    m_penRgb = rgbList(color);
}

int Canvas::PenPattern() const {
    // Until a pattern is chosen nothing is found, and -1 becomes 0, solid.
    return qMax(0, int(m_dashScripts.indexOf(m_dashScript)));
}

void Canvas::setPenPattern(int pattern) {
    // Before Reset the list is empty, and even 0 throws.
    if (pattern < 0 || pattern >= m_dashScripts.size())
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    m_dashScript = m_dashScripts[pattern];
}

void Canvas::DrawLine(int x1, int y1, int x2, int y2) {
    m_body += shadow(0, 0, u"0.5"_s) + u"ctx.strokeStyle='rgba("_s + m_penRgb + u",1)';ctx.lineWidth="_s +
              QString::number(m_penWidth) + u';' + m_dashScript + u"ctx.beginPath();ctx.moveTo("_s +
              commaList({x1, y1}) + u");ctx.lineTo("_s + commaList({x2, y2}) + u");ctx.stroke();"_s + LineEnd;
}

// The link travels with the area into m_array, up to its first line break. With "12-3-Orders" a
// click inside calls gotoPanel with "Orders{12}"; an empty link does nothing. The handler does not
// stop at the first hit, so where rectangles overlap each of them answers.
void Canvas::DrawRectangle(int x, int y, int width, int height, const QString &link) {
    const QString area = commaList({x, y, width, height});
    // A canvas ignores a lineWidth of 0 and keeps the former one, so a pen without width needs a
    // transparent outline.
    const QString outline = m_penWidth == 0 ? u"transparent"_s : m_penColor;
    m_body +=
        u"ctx.shadowOffsetX=0; ctx.shadowOffsetY=0; ctx.shadowBlur=0; ctx.shadowColor='rgba(0,0,0,1)';"_s +
        u"ctx.fillStyle='rgba("_s + m_brushRgb + u',' + QString::number(m_fillOpacity) + u")';"_s +
        u"ctx.fillRect("_s + area + u");ctx.strokeStyle='"_s + outline + u"';ctx.lineWidth="_s +
        QString::number(m_penWidth) + u";ctx.strokeRect("_s + area + u");"_s + LineEnd + u"m_rect=["_s +
        area + u',' + quoted(link.section(LineEnd, 0, 0)) + u"];m_array.push(m_rect);"_s + LineEnd;
}

void Canvas::DrawText(int x, int y, const QString &text, bool bold, const QString &align,
                      const QString &baseline, float degrees) {
    // Of "value-unit-link" the link is not shown.
    const QString shown = text.count(u'-') == 2 ? text.section(u'-', 0, 1) : text;
    const QString drawn = quoted(QString(shown).replace(u"x10e"_s, u"x10^"_s));
    const QString font =
        quoted((bold ? u"bold "_s : u"normal "_s) + QString::number(m_fontSize) + u"px "_s + m_fontName);
    m_body += shadow(0, 0, u"0.75"_s) + u"ctx.fillStyle='rgba("_s +
              QString(m_penRgb).replace(u","_s, u", "_s) + u", 1)';ctx.font="_s + font +
              u";ctx.textAlign="_s + quoted(align) + u";ctx.textBaseline="_s + quoted(baseline) + u';';
    const QString place = commaList({x, y});
    // Rotation turns about the origin, so that is moved to the text's place first and the text
    // drawn at 0,0. Save and restore keep the turn from what is drawn later.
    if (degrees != 0) {
        m_body += u"ctx.save();ctx.translate("_s + place + u");ctx.rotate(Math.PI*"_s +
                  QString::number(degrees) + u"/180);ctx.fillText("_s + drawn + u",0,0);ctx.restore();"_s;
    } else {
        m_body += u"ctx.fillText("_s + drawn + u',' + place + u");"_s;
    }
    m_body += LineEnd;
}

void Canvas::DrawEllipse(int x, int y, int radiusX, int) {
    // Draws a circle from the horizontal radius alone: 10 / 1.5 = 6.67 gives 7.
    const int radius = int(std::nearbyint(radiusX / 1.5));
    m_body += shadow(1, 3, u"0.5"_s) + u"ctx.fillStyle='"_s + m_brushColor + u"';ctx.beginPath();"_s +
              LineEnd + u"ctx.arc("_s + commaList({x, y, radius}) + u", 0, Math.PI*2, false);ctx.fill();"_s +
              LineEnd;
}

void Canvas::DrawImage(const QString &source, int x, int y, int width, int height) {
    const QString place = commaList({x, y, width, height}).replace(u","_s, u", "_s);
    // A later picture replaces the former. The grey filter is taken back before drawVector() runs,
    // so the drawing keeps its colours.
    m_imageScript = QStringList{
        u"var img=new Image();"_s,
        u"img.src="_s + quoted(source) + u';',
        u"img.onload=function() {"_s,
        u"  ctx.filter='grayscale(1)';ctx.drawImage(img, "_s + place + u");ctx.filter='grayscale(0)';"_s,
        u"  drawVector();"_s,
        u"};"_s,
        {}}.join(LineEnd);
}

QString Canvas::CanvasScript() const {
    // Only the drawing counts here: a picture alone gives no script.
    if (m_body.isEmpty())
        return {};
    QString start = ScriptStart.toString().replace(u"\n"_s, LineEnd);
    start.replace(u"@1"_s, QString::number(m_width)).replace(u"@2"_s, QString::number(m_height));
    // Filled in last, so that an "@1" or "@2" in the element's id stays untouched.
    start.replace(u"@3"_s, quoted(m_parentDiv));
    // The picture comes first: everything else is drawn once it is there.
    const QString drawing = m_imageScript.isEmpty() ? m_body + LineEnd
                                                    : m_imageScript + LineEnd + u"function drawVector() {"_s +
                                                          LineEnd + m_body + LineEnd + u'}' + LineEnd;
    return start + drawing + ScriptEnd.toString().replace(u"\n"_s, LineEnd);
}
