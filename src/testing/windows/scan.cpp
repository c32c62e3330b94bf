#include "testing/windows/scan.h"

#include "platform/clock.h"

#include <QApplication>
#include <QKeyEvent>
#include <QTest>

namespace test {

void scan(QWidget &window, const QString &code)
{
    struct Stamper : QObject {
        bool eventFilter(QObject *, QEvent *event) override
        {
            if (event->type() == QEvent::KeyPress)
                static_cast<QKeyEvent *>(event)->setTimestamp(now);
            return false;
        }
        const quint64 now = platform::tick32();
    } stamper;
    qApp->installEventFilter(&stamper);
    for (const QChar character : code)
        QTest::keyClick(window.focusWidget(), character.toLatin1());
}

} // namespace test
