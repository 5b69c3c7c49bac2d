#include "app/areaTree.h"
#include "app/frmMessage.h"
#include "core/system/CSHA256.h"
#include "data/area/plantTree.h"
#include "data/people/Pers.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/HttpServer.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

QJsonObject object(const QString &json) {
    return QJsonDocument::fromJson(json.toUtf8()).object();
}

// Hall H with the area A and the machines M2 and M1, whose codes are the same; M3 belongs to no area.
QByteArray plant() {
    QJsonArray parents, ids, descriptions, types, areas, machines;
    for (const auto &[parent, id, type] : {std::tuple("", "H", 0),
                                           {"|H", "M2", 1},
                                           {"|H", "M1", 1},
                                           {"|H", "A", 0},
                                           {"", "<NoArea>", 0},
                                           {"|<NoArea>", "M3", 1}}) {
        parents << parent;
        ids << id;
        descriptions << "";
        types << type;
        const QString name = QString::fromLatin1(id);
        if (type == 1) {
            Mach machine;
            machine.Id = name;
            machine.WBS = name == "M3"_L1 ? QString() : u"W"_s;
            machine.VisColor = modCommon::GetThemeColor(0, modCommon::GREEN);
            machine.VisLabel = name + u"-Press\r\n2\r\n3\r\nRUN"_s;
            machine.State.Sch_Col = name == "M2"_L1 ? 7 : 0;
            machine.State.Aut_Col = name == "M2"_L1 ? 6 : 0;
            machines << object(machine.ExportToJSON());
        } else if (name != "<NoArea>"_L1) {
            Line area;
            area.Id = name;
            area.VisLabel = name + (name == "A"_L1 ? u"-Hall:\r\n80%"_s : u"-Hall"_s);
            areas << object(area.ExportToJSON());
        }
    }
    return QJsonDocument(QJsonObject{{"status", 0},
                                     {"data", QJsonObject{{"parentids", parents},
                                                          {"childids", ids},
                                                          {"childdescs", descriptions},
                                                          {"childtypes", types},
                                                          {"areas", areas},
                                                          {"processes", machines}}}})
        .toJson();
}

QStringList nodes(const ui::Tree &tree) {
    QStringList texts;
    for (int number = 1; number <= tree.count(); ++number)
        texts << tree.item(number)->key() + u' ' + tree.item(number)->text() + u' ' +
                     tree.item(number)->image();
    texts.sort();
    return texts;
}

} // namespace

class TreeTest : public ProgramTest {
protected:
    TreeTest() {
        Pers person;
        person.Id = u"P"_s;
        person.Pass = CSHA256::SHA256(u"secret"_s);
        SetCurrentPerson(person);
        program().person.SessionPassword = u"secret"_s;
        program().person.SessionHash = u"old"_s;
    }
    ui::Tree tree;
    ui::ImageList images;
};

// The session has expired: a new one is opened, and nobody notices.
TEST_F(TreeTest, ShowsThePlantWithWhatWaits) {
    const HttpServer server([](const QByteArray &request) {
        if (request.startsWith("POST"))
            return HttpServer::answer(200, "OK", R"({"status":0,"data":"new&1"})");
        return HttpServer::answer(200, "OK",
                                  request.contains("session=new%261&")
                                      ? plant()
                                      : QByteArray(R"({"status":1,"message":"session unknown"})"));
    });
    program().company.CurrentAPIHostClient = server.address();
    modGUI_Uti::FillAreaTree(&tree, &images, {.expanded = {u"|H"_s}});
    const QString red = modGUI_Uti::ColourLetter(0);
    EXPECT_EQ(nodes(tree).join(u'\n'),
              u"|<NoArea> <NoArea> AE\n|<NoArea>|M3 RUN: M3-Press PG\n|H H-Hall A%1\n|H|A A-Hall: 80% A%1\n"
              "|H|M1 RUN: M1-Press PG\n|H|W RUN: M2-Press PGNSRNAY"_s.arg(red));
    EXPECT_TRUE(tree.item(u"|H"_s)->expanded());
    EXPECT_FALSE(images.picture(u"PGNSRNAY"_s).isNull());

    tree.clear();
    modGUI_Uti::FillAreaTree(&tree, &images,
                             {.showMachines = true, .hideNoArea = true, .excluded = u"x,h"_s});
    EXPECT_EQ(tree.item(u"|H|A"_s)->parent(), nullptr) << "its hall is left out";
    EXPECT_TRUE(tree.item(u"|<NoArea>|M3"_s));
    EXPECT_EQ(tree.count(), 4);
}

TEST_F(TreeTest, TellsWhyThereIsNoPlant) {
    const auto reason = [this] {
        modGUI_Uti::FillAreaTree(&tree, &images, {});
        EXPECT_EQ(tree.count(), 0);
        return hand::control<ui::Label>(the<frmMessage>(), u"lblMessage"_s).caption();
    };
    program().company.CurrentAPIHostClient = u"http://127.0.0.1:1/"_s;
    EXPECT_TRUE(reason().contains(u"connect"_s)) << reason().toStdString();
    const HttpServer server([](const QByteArray &request) {
        return HttpServer::answer(200, "OK",
                                  request.startsWith("POST") ? R"({"status":0,"data":"new"})"
                                                             : R"({"status":4,"message":"no licence"})");
    });
    program().company.CurrentAPIHostClient = server.address();
    EXPECT_TRUE(reason().contains(u"no licence"_s)) << reason().toStdString();
}
