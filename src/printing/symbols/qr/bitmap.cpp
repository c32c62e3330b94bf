/*
 * Lays out the modules of a QR code on a square grid. The constructor draws the fixed patterns and
 * marks their modules as function modules; placeCodewords then fills the others with data, and
 * placeMask inverts some of those and writes the format bits. The calls have to come in that
 * order, because the data avoids whatever is marked and the choice of a mask depends on the data
 * in place.
 */
#include "printing/symbols/qr/bitmap.h"

namespace printing {
namespace {

constexpr int timingLine = 6;
constexpr int maskCount = 8;
constexpr int formatCodes[] = {1, 0, 3, 2}; // by level

std::vector<int> alignmentCentres(int version)
{
    if (version == 1)
        return {};
    const int count = version / 7 + 2;
    // Version 15 has four centres up to 70: 64 / 3 rounded up to an even number is 22, which gives
    // 6, 26, 48 and 70. Version 32 does not follow the formula, which would yield 28.
    const int last = 10 + 4 * version;
    // Even steps from the last centre; the gap to the first takes what is left.
    const int step = version == 32 ? 26 : ((last - timingLine - 1) / (2 * (count - 1)) + 1) * 2;
    std::vector<int> centres{timingLine};
    for (int index = count - 2; index >= 0; --index)
        centres.push_back(last - index * step);
    return centres;
}

// `data` with the remainder of its division by `generator` behind it.
int withCheckBits(int data, unsigned generator)
{
    const int degree = int(std::bit_width(generator)) - 1;
    auto rest = unsigned(data << degree);
    // Long division without carries: each step clears the highest bit of rest until it is shorter
    // than the generator. For 7 and 0x1F25 one step leaves 0xC94, and the result is 0x7C94.
    while (int(std::bit_width(rest)) > degree)
        rest ^= generator << (std::bit_width(rest) - std::bit_width(generator));
    return data << degree | int(rest);
}

bool inverts(int mask, int c, int r)
{
    // The index is the mask number stored in the format bits, so the order is fixed.
    const int remainders[maskCount] = {(r + c) % 2,
                                       r % 2,
                                       c % 3,
                                       (r + c) % 3,
                                       (r / 2 + c / 3) % 2,
                                       r * c % 2 + r * c % 3,
                                       (r * c % 2 + r * c % 3) % 2,
                                       (r * c % 3 + (r + c) % 2) % 2};
    return remainders[mask] == 0;
}

} // namespace

TQRBitMap::TQRBitMap(int version) : m_version(version), m_side(17 + 4 * version), m_modules(m_side * m_side)
{
    // The outer ring is the white margin. Part of it falls outside the grid, where setFunction
    // drops it.
    for (const QPoint centre : {QPoint(3, 3), QPoint(m_side - 4, 3), QPoint(3, m_side - 4)})
        placeSquares(centre, {true, true, false, true, false});
    const std::vector<int> centres = alignmentCentres(version);
    for (const int row : centres) {
        for (const int column : centres) {
            // Leaves out the centres that lie in a finder pattern. The timing lines must be drawn
            // later, or the centres on row and column 6 would be taken as well and lose their
            // squares.
            if (!at(column, row).isFunction)
                placeSquares({column, row}, {true, false, true});
        }
    }
    // The value does not matter yet: this reserves the modules, so that placeCodewords goes around
    // them until applyMask writes the real bits.
    placeFormat(0);
    placeVersion();
    for (int index = 8; index < m_side - 8; ++index) {
        setFunction(index, timingLine, index % 2 == 0);
        setFunction(timingLine, index, index % 2 == 0);
    }
}

bool TQRBitMap::isBlack(int column, int row) const
{
    // Anything outside the grid counts as white.
    return std::min(column, row) >= 0 && std::max(column, row) < m_side
           && m_modules[row * m_side + column].isBlack;
}

void TQRBitMap::setFunction(int column, int row, bool isBlack)
{
    if (std::min(column, row) >= 0 && std::max(column, row) < m_side)
        at(column, row) = {isBlack, true};
}

void TQRBitMap::placeSquares(QPoint centre, std::initializer_list<bool> ringsFromInside)
{
    const int reach = int(ringsFromInside.size()) - 1;
    for (int y = -reach; y <= reach; ++y) {
        for (int x = -reach; x <= reach; ++x)
            setFunction(centre.x() + x, centre.y() + y,
                        ringsFromInside.begin()[std::max(std::abs(x), std::abs(y))]);
    }
}

void TQRBitMap::placeFormat(int bits)
{
    for (int bit = 0; bit < 15; ++bit) {
        const bool isBlack = bits >> bit & 1;
        // The bits are written twice, and both runs step over the timing line: bit 6 goes to row 7
        // in the first, bit 9 to column 5 in the second.
        setFunction(8, bit < 6 ? bit : bit < 8 ? bit + 1 : m_side - 15 + bit, isBlack);
        setFunction(bit < 8 ? m_side - 1 - bit : bit == 8 ? 7 : 14 - bit, 8, isBlack);
    }
    setFunction(8, m_side - 8, true);
}

void TQRBitMap::placeVersion()
{
    const int bits = withCheckBits(m_version, 0x1F25);
    // Versions below 7 carry no version blocks, so the loop does not start for them.
    for (int bit = 0; bit < 18 && m_version >= 7; ++bit) {
        setFunction(bit / 3, m_side - 11 + bit % 3, bits >> bit & 1);
        setFunction(m_side - 11 + bit % 3, bit / 3, bits >> bit & 1);
    }
}

void TQRBitMap::placeCodewords(const QByteArray &codewords)
{
    qsizetype bit = 0;
    bool upward = true;
    // Columns are filled in pairs from the right, in turn upward and downward. After the pair 8
    // and 7 comes 5 and 4, which leaves out the timing column.
    for (int right = m_side - 1; right > 0; right -= right == timingLine + 2 ? 3 : 2) {
        for (int place = 0; place < 2 * m_side && bit < 8 * codewords.size(); ++place) {
            // Even places are the right column of the pair, odd ones the left. Modules left when
            // the data runs out stay white until the mask.
            Module &module = at(right - place % 2, upward ? m_side - 1 - place / 2 : place / 2);
            if (module.isFunction)
                continue;
            module.isBlack = codewords[bit / 8] >> (7 - bit % 8) & 1;
            ++bit;
        }
        upward = !upward;
    }
}

void TQRBitMap::placeMask(TQRCodeECLevel level)
{
    std::array<int, maskCount> penalties{};
    for (int mask = 0; mask < maskCount; ++mask) {
        // Trials work on copies, because a mask inverts the data and the next one must start from
        // the unmasked modules.
        TQRBitMap trial = *this;
        trial.applyMask(mask, level);
        penalties[mask] = penaltyOf(trial);
    }
    // Among equal penalties the lowest mask number wins.
    applyMask(int(std::ranges::min_element(penalties) - penalties.begin()), level);
}

void TQRBitMap::applyMask(int mask, TQRCodeECLevel level)
{
    // Two bits of level and three of mask get ten check bits. Level code 1 with mask 0 is 8, then
    // 0x23D6, and 0x77C4 after the XOR, which also keeps code 0 with mask 0 from being all white.
    placeFormat(withCheckBits(formatCodes[level] * maskCount + mask, 0x537) ^ 0x5412);
    for (int row = 0; row < m_side; ++row) {
        for (int column = 0; column < m_side; ++column)
            at(column, row).isBlack ^= !at(column, row).isFunction && inverts(mask, column, row);
    }
}

} // namespace printing
