/*
 * Starts a simulated processor at each address in a fixed table and makes the addresses between
 * them unreachable. The first failure ends this and is passed to the caller.
 */
#include "simulator/r950/bootloaders.h"

namespace simulator {

Result<BootLoaders> startBootLoaders()
{
    using enum records::R950Product;
    constexpr quint32 network = 0xC0A87F00;
    constexpr quint16 port = 16389;
    const std::map<quint32, records::R950Product> products = {
        {40, Controller}, {41, Brick}, {42, Brick}, {43, Brick},     {44, Brick},     {45, Controller},
        {46, Brick},      {47, Brick}, {48, Brick}, {49, MiniBrick}, {80, Auxiliary}, {81, MiniAuxiliary}};

    BootLoaders boards;
    // The map is sorted, so this runs from 40 to 81: twelve boards start, and the thirty octets
    // from 50 to 79 are made unreachable.
    for (quint32 octet = products.begin()->first; octet <= products.rbegin()->first; ++octet) {
        if (!products.contains(octet)) {
            if (const Result<void> gone = setReachable(network | octet, false); !gone)
                return failure(gone.error());
            continue;
        }
        auto board = SimulatedR950Processor::start(network | octet, port);
        if (!board)
            return failure(board.error());
        (*board)->with([&](R950Processor &processor) {
            processor.isInLoader = true;
            processor.product = quint8(products.at(octet));
        });
        boards.push_back(std::move(*board));
    }
    return boards;
}

} // namespace simulator
