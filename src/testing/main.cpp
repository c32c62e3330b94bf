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

} // namespace

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    test::keepLeftovers();
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const QTemporaryDir runtimeFolder; // Qt complains without one
    qputenv("XDG_RUNTIME_DIR", runtimeFolder.path().toLocal8Bit());
    const QApplication application(argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new PrivateHome);
    return RUN_ALL_TESTS();
}
