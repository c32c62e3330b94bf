/*
 * Programs the boards that answer from their boot loader, one after the other, on the thread of
 * the pass. For each address ProgramThem makes an Upload, whose identify finds out the product and
 * so the image. Then program runs begin, send and end in that order, and restoreCalibration gives
 * the restarted board its stored values. The frames of an Upload share one header, whose sequence
 * number ties replies to requests. A stop request is looked at before each frame and during the
 * waits; an upload cut short by it is not reported as failed.
 */
#include "engine/devices/r950/programming.h"

#include "boards/repeatedblocks.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "platform/time/ticker.h"

#include <QtEndian>

namespace engine::devices {
namespace {

using namespace records;
using namespace std::chrono_literals;
using enum R950LoaderCommand;

constexpr auto identifyWait = 80ms, beginWait = 50ms, beforeEnd = 200ms;
constexpr int sendsPerBlock = 3;

// Nothing for the products whose images only the board loader knows.
std::optional<QString> imageOf(R950Product product)
{
    using enum R950Product;
    if (platform::isOneOf(product, MiniBrick, MiniAuxiliary)
        || (product >= R560Controller && product <= R560ComboBrick))
        return std::nullopt;
    // Relies on the order of the names in r950ChannelImages. A product not named below gets the
    // first of them.
    const auto [processor, brick, controller] = r950ChannelImages;
    return product == Controller  ? controller
           : product == Brick     ? brick
           : product == Auxiliary ? r950AuxImage
                                  : processor;
}

// The conversation with one boot loader.
class Upload
{
public:
    Upload(AuxLink &link, platform::Endpoint board, std::stop_token stop)
        : m_link(link), m_board(board), m_stop(std::move(stop))
    {}

    // Its product, if a boot loader runs there.
    std::optional<int> identify()
    {
        const auto reply = ask(Identify, identifyWait);
        if (!reply)
            return std::nullopt;
        // Later frames to this board carry the ID it gave here, so identify has to come before
        // begin.
        m_head.Target_ID = reply->Target_ID;
        return reply->product;
    }

    bool begin()
    {
        const auto reply = ask(Begin, beginWait);
        // The reply must repeat the number and command just sent; a late answer to Identify has
        // neither.
        return reply && reply->head.Control_seq == m_head.Control_seq && reply->head.Command == Begin;
    }

    Result<void> send(const QByteArray &image, std::chrono::milliseconds wait)
    {
        // Rounded up: an image one byte longer than a block takes two blocks.
        const qsizetype blocks = (image.size() + r950BlockSize - 1) / r950BlockSize;
        for (qsizetype block = 0; block < blocks; ++block) {
            // Made once per block, so that repeated sends carry the same sequence number. The last
            // block is filled up with zeros to the full size.
            const QByteArray frame =
                next(Block) + image.mid(block * r950BlockSize, r950BlockSize).leftJustified(r950BlockSize, 0);
            // While takeLate returns true, exchange drops the reply and goes on waiting. Otherwise
            // the second answer to a repeated block would confirm the next one, which may not have
            // arrived.
            const AuxLink::Request request{m_board, frame, wait, 1, [&](QByteArrayView reply) {
                                               return m_repeated.takeLate(reply, m_head.Control_seq);
                                           }};
            int repeats = 0;
            for (; !exchange(request); ++repeats) {
                // The third send without an answer ends the upload, with repeats at 2. After a
                // stop request it ends at once.
                if (repeats + 1 == sendsPerBlock || m_stop.stop_requested())
                    return failure(QString("No Resp. packet [%1 of %2]").arg(block + 1).arg(blocks));
            }
            // Tells takeLate for the blocks to come how often this one was sent again, and so may
            // still be answered.
            m_repeated.add(m_head.Control_seq, repeats);
            platform::sleepUnlessStopped(1ms, m_stop); // a calibration may want its turn
        }
        return {};
    }

    // With a wait of 0 ms no answer is expected.
    void end() { exchange({m_board, next(End), 0ms}); }

private:
    QByteArray next(R950LoaderCommand command)
    {
        ++m_head.Control_seq;
        m_head.Command = command;
        return platform::bytesOf(m_head).toByteArray();
    }

    std::optional<QByteArray> exchange(const AuxLink::Request &request)
    {
        // The link calls meanwhile only when it has to wait, so without this test a frame would
        // still go out after a stop request.
        if (m_stop.stop_requested())
            return std::nullopt;
        return m_link.exchange(request, [&] { return !m_stop.stop_requested(); });
    }

    std::optional<R950LoaderReply> ask(R950LoaderCommand command, std::chrono::milliseconds wait)
    {
        const auto bytes = exchange({m_board, next(command), wait, sizeof(R950LoaderReply)});
        const auto reply = platform::valueAt<R950LoaderReply>(bytes.value_or(QByteArray()));
        // The board puts its own address in the reply, highest byte first: 192, 168, 127, 40 reads
        // as 0xC0A87F28. A reply that names another board is refused.
        if (qFromBigEndian<quint32>(reply.address.data()) != m_board.address)
            return std::nullopt;
        return reply;
    }

    AuxLink &m_link;
    platform::Endpoint m_board;
    std::stop_token m_stop;
    TCPDU m_head;
    boards::RepeatedBlocks m_repeated;
};

// Whether the board has its image now.
bool program(Upload &upload, quint32 address, const QString &imageName, const ProgrammingPass &pass,
             const std::stop_token &stop)
{
    const QString board = platform::addressText(address);
    const auto fail = [&](const QString &reason) {
        pass.showStatus(board + " not programmed");
        pass.failed("The processor board " + board + " was not programmed. " + reason);
        return false;
    };
    const Result<QByteArray> image = platform::readFile(pass.imageFolder + u'\\' + imageName);
    if (!image || image->isEmpty())
        return fail(image ? imageName + " is empty." : image.error());
    // Ends without a message; a board that stays in its boot loader is asked again in the next
    // pass.
    if (!upload.begin())
        return false;

    pass.showStatus("Programming " + board);
    // The result is looked at only after the pause and the End frame, which follow a failed upload
    // too. A stop request also makes send fail, and leaving during the pause keeps that from being
    // reported.
    const Result<void> sent = upload.send(*image, pass.blockWait);
    if (!platform::sleepUnlessStopped(beforeEnd, stop))
        return false; // it stays in its boot loader, for the next run
    upload.end();
    if (!sent)
        return fail(sent.error());
    pass.programmed(address);
    pass.showStatus(board + " programmed");
    return true;
}

void restoreCalibration(AuxLink &link, quint32 address, const ProgrammingPass &pass,
                        const std::stop_token &stop)
{
    const auto stored = pass.calibrations.find(address);
    // The pause comes first, so the board has its time to start even if there is no calibration
    // for it.
    if (!platform::sleepUnlessStopped(pass.bootTime, stop) || stored == pass.calibrations.end())
        return;
    // Once begun, this is not given up for a stop request; the limits in AuxLink keep it short.
    if (link.writeCalibration(address, stored->second, [] { return true; }))
        pass.showStatus("ETHERCONFIG sent");
    else
        pass.failed("The processor board " + platform::addressText(address)
                    + " did not confirm its calibration.");
}

} // namespace

void ProgramThem(AuxLink &link, const ProgrammingPass &pass, const std::stop_token &stop)
{
    for (const quint32 address : pass.addresses) {
        Upload upload(link, {address, pass.port}, stop);
        const std::optional<int> product = upload.identify();
        // No boot loader answers there, as when the board already runs its program or is absent.
        // That is no failure.
        if (!product)
            continue;
        // Ends the whole pass: the other program takes over from here, also for the addresses not
        // yet asked.
        if (pass.handOver)
            return pass.handOver();
        if (const auto image = imageOf(R950Product(*product));
            image && program(upload, address, *image, pass, stop))
            restoreCalibration(link, address, pass, stop);
    }
}

} // namespace engine::devices
