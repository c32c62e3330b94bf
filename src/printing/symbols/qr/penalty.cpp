#include "printing/symbols/qr/bitmap.h"

#include <QRect>

namespace printing {
namespace {

// Of one row or column: long runs, and what looks like a finder pattern.
template<typename IsBlack>
int linePenalty(int side, IsBlack isBlack)
{
    constexpr unsigned finder = 0b1011101;
    constexpr int quiet = 4;
    int penalty = 0;
    int run = 0;
    unsigned recent = 0; // the newest module in the lowest bit
    for (int at = 0; at < side + quiet; ++at) {
        if (at <= side && at > 0 && (at == side || isBlack(at) != isBlack(at - 1))) {
            penalty += run >= 6 ? run - 2 : 0;
            run = 0;
        }
        ++run;
        recent = recent << 1 | isBlack(at);
        if ((recent >> quiet & 0x7F) == finder && (!(recent & 0xF) || !(recent >> 11 & 0xF)))
            penalty += 40;
    }
    return penalty;
}

class Blocks
{
public:
    explicit Blocks(const TQRBitMap &symbol) : m_symbol(symbol), m_used(symbol.side() * symbol.side()) {}

    int penaltyAt(QPoint corner)
    {
        const bool isBlack = m_symbol.isBlack(corner.x(), corner.y());
        QRect block(corner, QSize(2, 2));
        if (!isFree(block, isBlack))
            return 0;
        const auto isAtEdge = [&] { return std::max(block.right(), block.bottom()) == m_symbol.side() - 1; };
        for (bool wider = true, taller = true; (wider || taller) && !isAtEdge();) {
            wider = wider && isFree({block.right() + 1, block.top(), 1, block.height()}, isBlack);
            block.setWidth(block.width() + wider);
            taller = taller && !isAtEdge()
                     && isFree({block.left(), block.bottom() + 1, block.width(), 1}, isBlack);
            block.setHeight(block.height() + taller);
        }
        for (int row = block.top(); row <= block.bottom(); ++row)
            std::fill_n(m_used.begin() + row * m_symbol.side() + block.left(), block.width(), true);
        return 3 * (block.width() - 1) * (block.height() - 1);
    }

private:
    bool isFree(const QRect &area, bool isBlack) const
    {
        for (int row = area.top(); row <= area.bottom(); ++row) {
            for (int column = area.left(); column <= area.right(); ++column) {
                if (std::max(row, column) >= m_symbol.side() || m_used[row * m_symbol.side() + column]
                    || m_symbol.isBlack(column, row) != isBlack)
                    return false;
            }
        }
        return true;
    }

    const TQRBitMap &m_symbol;
    std::vector<char> m_used;
};

} // namespace

int penaltyOf(const TQRBitMap &symbol)
{
    const int side = symbol.side();
    Blocks blocks(symbol);
    int penalty = 0;
    int black = 0;
    for (int line = 0; line < side; ++line) {
        penalty += linePenalty(side, [&](int at) { return symbol.isBlack(at, line); });
        penalty += linePenalty(side, [&](int at) { return symbol.isBlack(line, at); });
        for (int column = 0; column < side; ++column) {
            penalty += blocks.penaltyAt({column, line});
            black += symbol.isBlack(column, line);
        }
    }
    const int imbalance = std::abs(100 * black / (side * side) - 50);
    return penalty + 10 * (std::max(imbalance - 1, 0) / 5);
}

} // namespace printing
