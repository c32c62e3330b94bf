#pragma once

#include "platform/result.h"
#include "printing/symbols/qr/bitmap.h"
#include "printing/symbols/qr/segments.h"

#include <QWidget>

namespace printing {

enum TQRCodeFNC1Mode : quint8 { NO, FIRST, SECOND };

// Shows a QR symbol, and paints it on whatever it is given. Every painting encodes anew.
class TQRCode : public QWidget
{
public:
    explicit TQRCode(QWidget *parent = nullptr);

    QString code; // with a character above 255 it is encoded as UTF-8, and says so
    TQRCodeEncoding encoding = ENC_AUTO;
    TQRCodeECLevel correctionLevel = LEVEL_L;
    int preferredVersion = 1;
    bool autoConfigurate = true; // the smallest version from the preferred one on that holds the data
    int selectedVersion = -1;    // of the last encoding
    bool processTilde = false;   // "~~" is a tilde, "~d065" the character 65
    int eci = -1;
    TQRCodeFNC1Mode fnc1Mode = NO;
    int applicationIndicator = 0;
    bool structuredAppend = false;
    int structuredAppendIndex = 1;
    int structuredAppendCounter = 1;

    int moduleWidth = 4;
    int marginPixels = 30;
    int offsetX = 0;
    int offsetY = 0;
    QColor barColor = Qt::black;
    QColor backColor = Qt::white;
    bool AutoFit = false;

    // Bytes and Shift JIS codes, from now on in place of `code`.
    void setCodeBinary(std::vector<int> values) { m_binary = std::move(values); }

    // A failure paints nothing. Without a canvas it only encodes.
    Result<void> paintBarcode(QPainter *canvas);
    // Stretched over the control's size.
    Result<void> paintBarcodeAutoSize(QPainter &canvas);

    // The size of the last symbol, with offset and margins.
    int CurrentX() const { return m_current.width(); }
    int CurrentY() const { return m_current.height(); }

    QSize sizeHint() const override { return {200, 200}; }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    Result<TQRBitMap> encode();
    TBitString headers(const std::vector<int> &values, int designator) const;

    std::optional<std::vector<int>> m_binary;
    QSize m_current{0, 0};
};

} // namespace printing
