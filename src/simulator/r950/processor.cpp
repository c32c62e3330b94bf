/*
 * Simulates a processor that either waits in its boot loader or measures, and picks its answer by
 * port and isInLoader. load() takes an image as Begin, numbered blocks and End; an End without
 * gaps clears isInLoader, after which measure() answers on the measurement port and load() is no
 * longer called.
 */
#include "simulator/r950/processor.h"

#include "platform/bytes.h"

#include <QtEndian>

namespace simulator {

using namespace records;
using platform::bytesOf;
using platform::valueAt;

QByteArray R950Processor::receive(quint16 port, QByteArrayView bytes, platform::Endpoint)
{
    if (TPCMsg message; port == r950MeasurementPort && bytes == bytesOf(message)) {
        message.AsBytes[0] = product;
        return tellsProductWhenMeasuring ? bytesOf(message).toByteArray() : QByteArray();
    }
    if (port == r950MeasurementPort)
        return isInLoader ? QByteArray() : measure(bytes);
    return isInLoader ? load(bytes) : QByteArray();
}

QByteArray R950Processor::measure(QByteArrayView request)
{
    const auto command = valueAt<R950Request>(request);
    if (command == R950Request::WriteCalibration) {
        calibration = valueAt<ETHERCONFIG_STRUCT_T>(request, 1);
        ++calibrationsWritten;
    }
    return (command == R950Request::Readings ? bytesOf(readings) : bytesOf(calibration)).toByteArray();
}

QByteArray R950Processor::load(QByteArrayView frame)
{
    using enum R950LoaderCommand;
    R950LoaderReply reply{.head = valueAt<TCPDU>(frame), .product = product, .Target_ID = quint16(address())};
    qToBigEndian(address(), reply.address.data());
    const TCPDU head = reply.head;
    if (head.LIA_TAG != TCPDU().LIA_TAG || (head.Command != Identify && head.Target_ID != reply.Target_ID))
        return {};

    ++heard[head.Command];
    if (head.Command == Begin) {
        image.clear();
        m_lastBlock = head.Control_seq;
        m_hasGap = false;
        begun = Clock::now();
    } else if (head.Command == Block && head.Control_seq != m_lastBlock) {
        if (deafAfterBlocks && image.size() >= *deafAfterBlocks * r950BlockSize)
            return {};
        // Only a new number gets here, so a block repeated at once is answered again but stored
        // once.
        image.append(frame.sliced(sizeof(TCPDU)));
        // A gap, such as 9 after 7, is remembered until the next Begin.
        m_hasGap |= head.Control_seq != m_lastBlock + 1;
        m_lastBlock = head.Control_seq;
    } else if (head.Command == End) {
        // End must carry the number after the last block: with Begin 0 and blocks 1 to 3, End 4
        // leaves the loader and End 5 does not.
        isInLoader = m_hasGap || head.Control_seq != m_lastBlock + 1;
        ended = Clock::now();
        return {};
    }
    return bytesOf(reply).toByteArray();
}

} // namespace simulator
