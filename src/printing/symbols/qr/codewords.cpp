#include "printing/symbols/qr/codewords.h"

namespace printing {
namespace {

// By level and version, from ISO/IEC 18004.
// clang-format off
constexpr quint8 correctionBytesPerBlock[4][lastQRVersion] = {
    { 7, 10, 15, 20, 26, 18, 20, 24, 30, 18, 20, 24, 26, 30, 22, 24, 28, 30, 28, 28,
     28, 28, 30, 30, 26, 28, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30},
    {10, 16, 26, 18, 24, 16, 18, 22, 22, 26, 30, 22, 22, 24, 24, 28, 28, 26, 26, 26,
     26, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28},
    {13, 22, 18, 26, 18, 24, 18, 22, 20, 24, 28, 26, 24, 20, 30, 24, 28, 28, 26, 30,
     28, 30, 30, 30, 30, 28, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30},
    {17, 28, 22, 16, 22, 28, 26, 26, 24, 28, 24, 28, 22, 24, 24, 30, 28, 28, 26, 28,
     30, 24, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30}};
constexpr quint8 blockCounts[4][lastQRVersion] = {
    { 1,  1,  1,  1,  1,  2,  2,  2,  2,  4,  4,  4,  4,  4,  6,  6,  6,  6,  7,  8,
      8,  9,  9, 10, 12, 12, 12, 13, 14, 15, 16, 17, 18, 19, 19, 20, 21, 22, 24},
    { 1,  1,  1,  2,  2,  4,  4,  4,  5,  5,  5,  8,  9,  9, 10, 10, 11, 13, 14, 16,
     17, 17, 18, 20, 21, 23, 25, 26, 28, 29, 31, 33, 35, 37, 38, 40, 43, 45, 47},
    { 1,  1,  2,  2,  4,  4,  6,  6,  8,  8,  8, 10, 12, 16, 12, 17, 16, 18, 21, 20,
     23, 23, 25, 27, 29, 34, 34, 35, 38, 40, 43, 45, 48, 51, 53, 56, 59, 62, 65},
    { 1,  1,  2,  4,  4,  4,  5,  6,  8,  8, 11, 11, 16, 16, 18, 16, 19, 21, 25, 25,
     25, 34, 30, 32, 35, 37, 40, 42, 45, 48, 51, 54, 57, 60, 63, 66, 70, 74, 77}};
// clang-format on

// The modules that no function pattern takes, in bytes.
int totalCodewords(int version)
{
    const int side = 17 + 4 * version;
    const int perSide = version == 1 ? 0 : version / 7 + 2;
    const int finders = 3 * 8 * 8, format = 31, timing = 2 * (side - 16);
    const int alignment = perSide ? 25 * (perSide * perSide - 3) - 10 * (perSide - 2) : 0;
    return (side * side - finders - format - timing - alignment - (version >= 7 ? 36 : 0)) / 8;
}

// In GF(256) with the polynomial x^8 + x^4 + x^3 + x^2 + 1.
quint8 product(quint8 a, quint8 b)
{
    int result = 0;
    for (int bit = 7; bit >= 0; --bit)
        result = (result << 1) ^ (result & 0x80 ? 0x11D : 0) ^ (b >> bit & 1 ? a : 0);
    return quint8(result);
}

// The coefficients of (x - 1)(x - 2)(x - 4)..., the highest first.
std::vector<quint8> generatorOf(int degree)
{
    std::vector<quint8> generator{1};
    for (quint8 root = 1; int(generator.size()) <= degree; root = product(root, 2)) {
        generator.push_back(0);
        for (std::size_t index = generator.size() - 1; index > 0; --index)
            generator[index] ^= product(generator[index - 1], root);
    }
    return generator;
}

QByteArray correctionOf(const QByteArray &block, const std::vector<quint8> &generator)
{
    QByteArray rest = block + QByteArray(qsizetype(generator.size()) - 1, 0);
    for (qsizetype at = 0; at < block.size(); ++at) {
        const auto factor = quint8(rest[at]);
        for (std::size_t index = 0; index < generator.size(); ++index)
            rest[at + qsizetype(index)] ^= char(product(generator[index], factor));
    }
    return rest.sliced(block.size());
}

// The longest blocks come last.
QByteArray interleaved(const QByteArrayList &blocks)
{
    QByteArray bytes;
    for (qsizetype at = 0; at < blocks.back().size(); ++at) {
        for (const QByteArray &block : blocks)
            bytes += block.mid(at, 1);
    }
    return bytes;
}

} // namespace

int dataCapacity(int version, TQRCodeECLevel level)
{
    return totalCodewords(version)
           - correctionBytesPerBlock[level][version - 1] * blockCounts[level][version - 1];
}

QByteArray finalCodewords(TBitString stream, int version, TQRCodeECLevel level)
{
    const int capacity = dataCapacity(version, level);
    stream.addBits(0, int(std::min<qsizetype>(4, 8 * capacity - stream.getLength())));
    const QByteArray data = (stream.bytes() + QByteArray("\xEC\x11").repeated(capacity)).left(capacity);

    const int count = blockCounts[level][version - 1];
    const std::vector<quint8> generator = generatorOf(correctionBytesPerBlock[level][version - 1]);
    QByteArrayList blocks, corrections;
    for (int block = 0, at = 0; block < count; ++block) {
        blocks << data.mid(at, capacity / count + (block >= count - capacity % count));
        corrections << correctionOf(blocks.back(), generator);
        at += int(blocks.back().size());
    }
    return interleaved(blocks) + interleaved(corrections);
}

} // namespace printing
