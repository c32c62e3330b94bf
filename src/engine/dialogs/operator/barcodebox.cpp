/*
 * Asks a modal question that the mouse or a scanned code can answer, and returns Ok or Cancel.
 * Keys are collected as text instead of working the buttons. The text is judged on Enter or, for a
 * scanner that sends none, by a timer once a run of fast keys has gone quiet. STOP accepts, while
 * CANCEL and a channel label reject.
 */
#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/dialogs/places.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/program.h"
#include "widgets/windows/dialog.h"

#include <QKeyEvent>
#include <QTimer>

// A confirmation that a barcode scanner can answer. No key presses a button: a code may hold any of them.
namespace engine::dialogs {
namespace {

enum ModalResult : qint32 { Ok = 1, Cancel = 2 };

constexpr quint32 fastKeyMs = 64, quietMs = 100;
constexpr quint32 longestPauseMs = 300; // within a code, from a wireless scanner
constexpr int leastFastKeys = 3;

// The next question is for that channel.
bool isChannelLabel(const QString &code)
{
    return labels::payloadOf(code, labels::channelEnding).has_value();
}

class TMsgBoxWithBarcodeForm : public widgets::Dialog
{
public:
    TMsgBoxWithBarcodeForm(const QString &prompt, const QString &caption)
        : Dialog("TMsgBoxWithBarcodeForm", caption)
    {
        QLabel *label = add(widgets::label("PromptLabel", prompt));
        label->setMargin(fontMetrics().height());
        widgets::setColors(*label, palette().highlightedText().color(), palette().highlight().color());
        addButton(
            "OKBtn", "OK", [this] { accept(); }, QDialogButtonBox::AcceptRole);
        addButton(
            "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole);

        widgets::ScanInput::leaveEnterTo(*this);
        widgets::previewKeys(*this, [this](const QKeyEvent &key) { return take(key); });
        BarcodeTimer.callOnTimeout([this] {
            const quint32 quiet = platform::tick32() - LastKeyStroke;
            // The order of these tests counts. After more than 100 ms of quiet the text is tried
            // at each tick but kept, as the rest of a code may still be on its way; after more
            // than 300 ms without an answer it is dropped. Text without a run of fast keys isn't
            // judged here.
            if (FastKeyCount >= leastFastKeys && quiet > quietMs && !answers() && quiet > longestPauseMs)
                clear();
        });
        BarcodeTimer.start(quietMs);
    }

private:
    bool take(const QKeyEvent &key)
    {
        if (widgets::isEnterKey(key)) {
            answers();
            clear();
        } else if (key.key() == Qt::Key_Escape) {
            clear();
        } else if (!key.text().isEmpty()) {
            // Keys wait while the boards are polled; their stamps tell when they were really pressed.
            const quint32 now = platform::tick32(), stamp = key.timestamp() ? quint32(key.timestamp()) : now;
            // Three fast gaps mark a scan, and from then on longer gaps are allowed. After a long
            // pause, keys at 1000, 1020, 1040 and 1060 ms count 0, 1, 2 and 3; one at 1300 then
            // makes 4, though its gap of 240 ms would otherwise have reset the count. The unsigned
            // difference stays right when the tick counter wraps.
            const quint32 longestGap = FastKeyCount >= leastFastKeys ? longestPauseMs : fastKeyMs;
            FastKeyCount = stamp - std::exchange(m_lastStamp, stamp) > longestGap ? 0 : FastKeyCount + 1;
            BarCodeString.add(widgets::KeyedText::Key(key));
            // The arrival counts here, not the stamp: a key that was held up would otherwise look
            // like a long silence, and the timer could drop a code that is still coming in.
            LastKeyStroke = now;
        } else {
            return false;
        }
        return true;
    }

    void clear()
    {
        FastKeyCount = 0;
        BarCodeString.clear();
    }

    // Whether what has been scanned so far closes the box.
    bool answers()
    {
        const QString code = widgets::FixDoubleKeystrokes(platform::trim(BarCodeString.scanned()).toUpper());
        const auto command = labels::payloadOf(code, labels::commandEnding);
        if (command == u"STOP")
            accept();
        else if (command == u"CANCEL" || isChannelLabel(code))
            reject();
        // accept() and reject() hide the box, so being hidden means that it has been answered.
        return !isVisible();
    }

    widgets::KeyedText BarCodeString;
    int FastKeyCount = 0;
    quint32 LastKeyStroke = 0;
    quint32 m_lastStamp = 0;
    QTimer BarcodeTimer;
};

} // namespace

extern "C" qint32 MsgBoxWithBarcodeShowModal(const char *prompt, const char *caption)
{
    return base::guarded(Place::MsgBoxWithBarcode, Cancel, [&] {
        // Without a display nobody could answer, so the question counts as cancelled.
        if (!widgets::hasDisplay())
            return Cancel;
        TMsgBoxWithBarcodeForm box(platform::fromAnsi(&base::required(prompt)),
                                   platform::fromAnsi(&base::required(caption)));
        return widgets::runModal(box) ? Ok : Cancel;
    });
}

} // namespace engine::dialogs
