#include "platform/files/paths.h"
#include "testing/leftovers.h"

#include <QApplication>
#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

// Gives every test an empty home, and with it its own drives, per-user store, locks and broadcasts.
class PrivateHome : public testing::EmptyTestEventListener
{
    void OnTestStart(const testing::TestInfo &) override
    {
        m_folder.emplace(QDir::tempPath() + "/trevik-XXXXXX");
        QDir(m_folder->path()).mkpath("drives/c");
        qputenv("TREVIK_HOME", m_folder->path().toLocal8Bit());
        platform::setHomeFolder(m_folder->path());
    }

    void OnTestEnd(const testing::TestInfo &) override
    {
        test::endLeftovers();
        m_folder.reset();
    }

    std::optional<QTemporaryDir> m_folder;
};

// Of the size that laboratories have; Qt's own is smaller and higher.
QByteArray screenIn(const QTemporaryDir &folder)
{
    QFile description(folder.filePath("screen.json"));
    if (!description.open(QIODevice::WriteOnly)
        || description.write(R"({"screens": [{"name": "", "x": 0, "y": 0, "width": 1366, "height": 768}]})")
               < 0)
        qFatal("No screen for the tests: %s", qPrintable(description.errorString()));
    return "offscreen:configfile=" + description.fileName().toLocal8Bit();
}

} // namespace

int main(int argc, char **argv)
{
    const QTemporaryDir runtimeFolder; // Qt complains without one
    // Or a test would print where this machine has a printer.
    qputenv("CUPS_SERVER", runtimeFolder.filePath("none").toLocal8Bit());
    qunsetenv("SESSION_MANAGER"); // or a program of a test would refuse the log-out of whoever runs it
    testing::InitGoogleTest(&argc, argv);
    test::keepLeftovers();
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", screenIn(runtimeFolder));
    qputenv("XDG_RUNTIME_DIR", runtimeFolder.path().toLocal8Bit());
    const QApplication application(argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new PrivateHome);
    return RUN_ALL_TESTS();
}
