#include "widgets/fields/scans/scanner.h"

#include "testing/support.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

namespace widgets {
namespace {

TEST(ScannerKeys, TellsABurstFromTyping)
{
    struct Keys {
        QString text;
        quint32 pauseBefore, gap;
    };
    struct Case {
        std::vector<Keys> keys;
        std::optional<QString> code;
        quint32 averageGap = ScannerKeys::quietMs;
    };
    const Case cases[] = {
        {{{"ABCDE", 0, 99}}, "ABCDE"},
        {{{"ABCD", 0, 10}}, {}},
        {{{"ABCDEFGH", 0, 100}}, {}},
        {{{"xy", 0, 300}, {"STOP.CMD\r", 501, 5}}, "STOP.CMD"},
        {{{"0000", 0, 5}, {"0012.CHANNEL", 400, 5}}, "00000012.CHANNEL"},
        {{{"CELL", 0, 60}, {"-0815", 0, 40}}, "CELL-0815", ScannerKeys::textFieldMs},
        {{{"a comment", 0, 90}}, {}, ScannerKeys::textFieldMs},
    };
    for (const Case &c : cases) {
        ScannerKeys scanner;
        quint32 now = 0xFFFF'FF00; // the tick count wraps on the way
        for (const Keys &keys : c.keys) {
            now += keys.pauseBefore;
            for (const QChar character : keys.text)
                scanner.add(character, now += keys.gap);
        }
        EXPECT_EQ(scanner.takeCode(c.averageGap, now + 490), std::nullopt);
        EXPECT_EQ(scanner.takeCode(c.averageGap, now + 501), c.code);
        EXPECT_EQ(scanner.takeCode(c.averageGap, now + 601), std::nullopt);
    }
}

// Each but the first is released and pressed at once. The toolkit doesn't always call that a repeated key.
TEST(ScannerKeys, TellsEqualLettersFromAHeldKey)
{
    QWidget window;
    previewKeys(window, [](const QKeyEvent &) { return false; });
    ScannerKeys scanner;
    for (const auto &[stamp, isRepeated] :
         {std::pair(1000, false), {1000, true}, {1400, true}, {1430, false}, {1460, true}}) {
        QKeyEvent release(QEvent::KeyRelease, Qt::Key_0, Qt::NoModifier, "0", isRepeated);
        QKeyEvent press(QEvent::KeyPress, Qt::Key_0, Qt::NoModifier, "0", isRepeated);
        for (QKeyEvent *event : {&release, &press})
            event->setTimestamp(quint64(stamp));
        if (!scanner.text().isEmpty())
            QApplication::sendEvent(&window, &release);
        scanner.add(press);
    }
    EXPECT_EQ(scanner.text(), "00");
}

// "cell-2" with a Russian keyboard, in a field for names.
TEST(ScannerKeys, TellsScannedCodesFromNamesInOtherLetters)
{
    static constexpr quint32 places[] = {54, 26, 46, 46, 20, 11}, unknown = 255;
    struct Case {
        const char *read;
        std::vector<quint32> gaps;
        quint32 firstPlace = places[0];
    };
    const Case cases[] = {
        {"cell-2", {0, 10, 10, 10, 10, 10}},
        {"cell-2", {0, 200, 10, 10, 10, 10}}, // a wireless scanner wakes up
        {"судд-2", {0, 60, 45, 75, 60, 30}},  // quick hands
        {"судд-2", {0, 1, 0, 0, 2, 0}},       // a remote desktop
        {"судд-2", {0, 200, 0, 0, 90, 0}},
        {"судд-2", {0, 10, 10, 10, 10, 10}, unknown},
    };
    for (const Case &c : cases) {
        ScannerKeys scanner({}, {.namesAreTyped = true});
        quint64 now = 1000;
        for (std::size_t at = 0; at < c.gaps.size(); ++at) {
            QKeyEvent key(QEvent::KeyPress, 0, Qt::NoModifier, at ? places[at] : c.firstPlace, 0, 0,
                          QString(u"судд-2"[at]));
            key.setTimestamp(now += c.gaps[at]);
            scanner.add(key);
        }
        EXPECT_EQ(scanner.text(), c.read);
    }
}

TEST(ScannerKeys, DropsAnEchoOnlyWhenEveryCharacterHasOne)
{
    EXPECT_EQ(FixDoubleKeystrokes("SSTTOOPP..CCMMDD"), "STOP.CMD");
    for (const char *text : {"CLEAR.CMD", "RESUME.CMD", "1122330815", ""})
        EXPECT_EQ(FixDoubleKeystrokes(text), text);
}

} // namespace
} // namespace widgets
