#include "testing/windows/scan.h"

#include "platform/clock.h"

#include <QApplication>
#include <QKeyEvent>
#include <QTest>

namespace test {

void scan(QWidget &window, const QString &code, int gapMs)
{
    struct Stamper : QObject {
        bool eventFilter(QObject *, QEvent *event) override
        {
            if (event->type() == QEvent::KeyPress)
                static_cast<QKeyEvent *>(event)->setTimestamp(now);
            return false;
        }
        quint64 now = platform::tick32();
    } stamper;
    qApp->installEventFilter(&stamper);
    for (const QChar character : code) {
        QTest::keyClick(window.focusWidget(), character.toLatin1());
        stamper.now += quint64(gapMs);
    }
}

} // namespace test
