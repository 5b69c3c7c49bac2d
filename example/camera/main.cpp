// A camera in front of a machine of the example plant. Its pictures are a file in the folder `cameras`, which
// every program takes for a camera of this computer.
//     example-camera 127.0.0.1:3306 0000000001 IM02 "Press 2.jpg"
#include "data/machine/Mach.h"
#include "data/machine/Tius.h"
#include "example/camera/cameraPicture.h"
#include "platform/paths.h"
#include "platform/ui/Camera.h"
#include "station/company.h"

#include <QBuffer>
#include <QDir>
#include <QGuiApplication>
#include <QTimer>
#include <iostream>

using namespace Qt::StringLiterals;

namespace {

constexpr double secondsBetweenPictures = 0.5;

// Each tick loads the machine's state, brings the scene up to date and replaces the picture file.
// The scene lives on between ticks: when no state can be loaded, the lamps stay and the count
// stops.
class ExampleCamera {
public:
    ExampleCamera(QString machine, const QString &name)
        : m_machine(std::move(machine)), m_file(paths::clientFolder() + u"/cameras/"_s + name) {
        QDir().mkpath(paths::clientFolder() + u"/cameras"_s);
    }

    // While the database is away the machine looks as before.
    void tick() {
        if (!edb().ConRead())
            company::reopen();
        if (Macs state; record::loadById(m_machine, state))
            look(state);
        // A new seed makes the grain differ even when the machine stands still.
        ++m_scene.noise;
        QByteArray content;
        QBuffer buffer(&content);
        cameraPicture(m_scene).save(&buffer, "JPG");
        ui::replacePicture(m_file, content);
    }

private:
    void look(const Macs &state) {
        m_scene.isProducing = state.TUTypeCurrent == Tius::Production && !state.Id_TU.isEmpty();
        // A tick adds its share of a cycle: with CycleT 20 that is 0.5 / 20 = 0.025, so the count
        // rises by one after 40 ticks. The sum is a double because the scene's int would lose
        // these shares.
        if (m_scene.isProducing && state.CycleT > 0)
            m_cycles += secondsBetweenPictures / double(state.CycleT);
        m_scene.count = int(m_cycles);
    }

    QString m_machine;
    QString m_file;
    CameraScene m_scene;
    double m_cycles = 12'480;
};

} // namespace

int main(int argc, char **argv) {
    // Must be set before the application object is made, which picks its platform plugin then;
    // this one needs no screen.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.size() != 5) {
        std::cerr << "example-camera host:port company machine file" << std::endl;
        return 2;
    }
    const QString server = arguments[1];
    const QString error =
        company::open(server.section(u':', 0, 0), server.section(u':', 1).toInt(), arguments[2]);
    if (!error.isEmpty()) {
        std::cerr << "The company's database can't be opened. " << error.toStdString() << std::endl;
        return 1;
    }
    // Declared before the timer and so destroyed after it: the lambda keeps a reference to the
    // camera.
    ExampleCamera camera(arguments[3], arguments[4]);
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&camera] { camera.tick(); });
    timer.start(int(1000 * secondsBetweenPictures));
    return QCoreApplication::exec();
}
