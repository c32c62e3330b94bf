#pragma once

#include "printing/symbols/linear/symbologies.h"

#include <QColor>
#include <QFont>

#include <functional>

class QPainter;

namespace printing {

enum TBarcodeOption : quint8 { bcoNone, bcoCode, bcoTyp, bcoBoth };
enum TShowTextPosition : quint8 {
    stpTopLeft,
    stpTopRight,
    stpTopCenter,
    stpBottomLeft,
    stpBottomRight,
    stpBottomCenter,
};

// A linear barcode, in the pixels of whatever it is painted on. Everything that measures or paints builds the
// pattern anew, which may pad Text and bring Ratio within the symbology's limits.
class TAsBarcode
{
public:
    QColor Color = Qt::white;
    QColor ColorBar = Qt::black;
    TCheckSumMethod CheckSumMethod = csmModulo10;
    std::function<void()> OnChange; // after a setter has changed something

    int Height() const { return m_height; }
    const QByteArray &Text() const { return m_text; }
    int Top() const { return m_top; }
    int Left() const { return m_left; }
    int Modul() const { return m_modul; }
    double Ratio() const { return m_ratio; }
    TBarcodeType Typ() const { return m_typ; }
    bool Checksum() const { return m_checksum; }
    double Angle() const { return m_angle; }
    TBarcodeOption ShowText() const { return m_showText; }
    const QFont &ShowTextFont() const { return m_showTextFont; }
    TShowTextPosition ShowTextPosition() const { return m_showTextPosition; }

    void SetHeight(int height) { change(m_height, height); }
    void SetText(const QByteArray &text) { change(m_text, text); }
    void SetTop(int top) { change(m_top, top); }
    void SetLeft(int left) { change(m_left, left); }
    void SetModul(int modul); // 1 to 49; anything else is ignored
    void SetRatio(double ratio) { change(m_ratio, ratio); }
    void SetTyp(TBarcodeType typ) { change(m_typ, typ); }
    void SetChecksum(bool checksum) { change(m_checksum, checksum); }
    void SetAngle(double degrees) { change(m_angle, degrees); } // counter-clockwise
    void SetShowText(TBarcodeOption option) { change(m_showText, option); }
    void SetShowTextFont(const QFont &font);
    void SetShowTextPosition(TShowTextPosition position) { change(m_showTextPosition, position); }
    // Everything but the font, and without OnChange being called.
    void Assign(const TAsBarcode &source);

    QString TypeCaption() const;
    Result<QByteArray> BuildPattern();

    // Without quiet zones. Setting it only chooses the module, so the symbol may stay narrower.
    Result<int> GetWidth();
    Result<void> SetWidth(int width);
    // Of the box around the turned symbol.
    Result<int> CanvasWidth();
    Result<int> CanvasHeight();

    // A failure paints nothing. The painter's state stays as it was.
    Result<void> DrawBarcode(QPainter &canvas);
    Result<void> DrawText(QPainter &canvas);

private:
    template<typename T>
    void change(T &field, const T &value)
    {
        if (std::exchange(field, value) != value)
            DoChange();
    }

    void DoChange() const;
    void ComputeModuleWidths(const Symbology &symbology);
    int widthOf(char element) const;
    int widthOf(const QByteArray &pattern) const;
    void PaintElements(const QByteArray &pattern, QPainter &canvas) const;

    int m_height = 0;
    QByteArray m_text;
    int m_top = 0;
    int m_left = 0;
    int m_modul = 1;
    double m_ratio = 2;
    TBarcodeType m_typ = bcCodeEAN13;
    bool m_checksum = false;
    double m_angle = 0;
    TBarcodeOption m_showText = bcoNone;
    QFont m_showTextFont;
    TShowTextPosition m_showTextPosition = stpTopLeft;
    std::array<int, 4> m_modules{}; // the pixels of each width class
};

} // namespace printing
