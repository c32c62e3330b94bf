#pragma once

#include "printing/symbols/qr/codewords.h"

#include <QPoint>

#include <vector>

namespace printing {

// The modules of one QR symbol.
class TQRBitMap
{
public:
    explicit TQRBitMap(int version); // with its function patterns

    void placeCodewords(const QByteArray &codewords);
    void placeMask(TQRCodeECLevel level); // the one with the least penalty, and the format information

    int side() const { return m_side; }
    // Outside the symbol everything is light.
    bool isBlack(int column, int row) const;

private:
    struct Module {
        bool isBlack = false;
        bool isFunction = false;
    };

    Module &at(int column, int row) { return m_modules[row * m_side + column]; }
    void setFunction(int column, int row, bool isBlack);
    void placeSquares(QPoint centre, std::initializer_list<bool> ringsFromInside);
    void placeFormat(int bits);
    void placeVersion();
    void applyMask(int mask, TQRCodeECLevel level);

    int m_version;
    int m_side;
    std::vector<Module> m_modules;
};

// How hard a masked symbol is to read. It differs from the standard's, which only changes the choice of mask.
int penaltyOf(const TQRBitMap &symbol);

} // namespace printing
