#include "engine/start/files/testfile.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/recording/procedurename.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/disksync.h"
#include "engine/link/wire/frame.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/datafile.h"
#include "engine/start/files/section/section.h"
#include "engine/start/request/startflags.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using platform::bytesOf;

constexpr qint64 maxPointer = std::numeric_limits<FilePointer>::max();

// How far the work had come, for the event that tells of a failure.
enum Progress : int {
    Opening = 100,
    ReadingLinks = 300,
    ReadingCaller = 400,
    WritingSections = 1500,
    Linking = 1900,
};

// NextHdr always leads to the following section. LastHdr leads to the section of the calling procedure, and
// at the outermost level to the one before.
class SectionWriter
{
public:
    explicit SectionWriter(int channel) : m_channel(channel), m_position(shared().positions[channel]) {}

    Progress progress() const { return m_progress; }

    Result<void> open()
    {
        Result<DataFile> opened = platform::makeFolders(base::activeDataFolder(m_channel)).and_then([&] {
            FlushCloseDataFile(qint16(m_channel), base::closeDataFile);
            // The file of a running test may have been dragged away, and is to come back.
            const auto mode = startFlagOf(m_position) == StartFlag::Restart ? DataFile::Mode::Update
                                                                            : DataFile::Mode::UpdateOrCreate;
            return DataFile::open(dataFilePath(m_channel), mode, m_position.HdrPtr);
        });
        const Result<qint64> size = opened.and_then([](const DataFile &file) { return file.file().size(); });
        if (!size)
            return failure(size.error());
        m_file = std::move(*opened);
        m_size = *size;
        m_progress = ReadingLinks;
        if (m_size == 0)
            return {};
        return m_file.lastSection().and_then([&](const FileSection &last) {
            m_last = last;
            return dropUnstartedSection();
        });
    }

    Result<void> addSection(const ProcedureFile &source, const CompiledProcedure &compiled,
                            const dtType &start)
    {
        if (m_last && startFlagOf(m_position) == StartFlag::Advanced)
            takeOverLevel();
        const Result<HeaderType> header = linkedHeader();
        if (!header)
            return failure(header.error());
        Section section(place(), *header);
        m_position.HdrPtr = place(); // the section holds a copy of the position record
        fillSection(section, m_channel, source, compiled);
        section.header.dataPtr = section.add(bytesOf(start));
        section.header.datalen = sizeof start;
        return append(section.bytes());
    }

private:
    // Drops the section of a load in whose middle the program ended, and which the stored position doesn't
    // know yet. A return would lead there in place of the caller.
    Result<void> dropUnstartedSection()
    {
        const Result<FileSection> current = m_file.currentSection();
        if (!current || current->header.NextHdr != m_last->place
            || startFlagOf(m_position) != StartFlag::Restart || m_size > m_last->firstRecord() + recordSize)
            return {};
        m_size = m_last->place - 1;
        m_last = *current;
        m_last->header.NextHdr = 0;
        return m_file.setNextHeader(current->place, 0).and_then([&] {
            return m_file.file().truncate(m_size);
        });
    }

    FilePointer place() const { return FilePointer(m_size + 1); }

    // An archived test that ended inside a subroutine goes on there, if that is the procedure being started.
    void takeOverLevel()
    {
        const QString procedure = platform::trimmedText(m_position.ProcName) + procedureExtension;
        const QString stored = base::procedureNameIn(m_file.file(), m_last->header).value_or(QString());
        if (m_last->place != firstHeader && stored.compare(procedure, Qt::CaseInsensitive) == 0)
            m_position.SubLvl = m_last->header.SubLvl;
    }

    // The section whose level the new one goes on with: behind a return that of the caller.
    Result<FileSection> sectionOfLevel()
    {
        if (subroutineMoveOf(m_position) != SubroutineMove::Return)
            return *m_last;
        m_progress = ReadingCaller;
        return m_file.sectionAt(m_last->header.LastHdr);
    }

    Result<HeaderType> linkedHeader()
    {
        if (!m_last)
            return {};
        return sectionOfLevel().map([&](const FileSection &level) {
            const HeaderType &last = m_last->header;
            HeaderType header = startFlagOf(m_position) == StartFlag::Advanced ? last : HeaderType{};
            header.NextHdr = 0;
            header.CANPtr = last.CANPtr; // the first section holds the profile for all
            const bool staysInSubroutine = m_position.SubLvl > 0 && level.header.LastHdr > 0
                                           && subroutineMoveOf(m_position) != SubroutineMove::Entry;
            header.LastHdr = staysInSubroutine ? level.header.LastHdr : m_last->place;
            header.CallDataPt =
                staysInSubroutine ? level.header.CallDataPt : FilePointer(m_size + 1 - sizeof(chInfoType));
            return header;
        });
    }

    // The link comes last: whoever follows it finds a whole section.
    Result<void> append(const QByteArray &bytes)
    {
        m_progress = WritingSections;
        if (m_size + bytes.size() >= maxPointer)
            return failure(QString("The data file \"%1\" has reached 2 GB and can take no further procedure.")
                               .arg(m_file.file().path()));
        const Result<void> written = m_file.file().writeAt(m_size, bytes).and_then([&] {
            m_progress = Linking;
            return m_last ? m_file.setNextHeader(m_last->place, place()) : Result<void>();
        });
        if (!written)
            std::ignore =
                m_size == 0 ? platform::removeFile(m_file.file().path()) : m_file.file().truncate(m_size);
        else // or after a power cut the stored position could lead beyond the file
            base::syncLater(std::make_shared<platform::File>(std::move(m_file.file())), m_channel);
        return written;
    }

    int m_channel;
    VBPositionData &m_position;
    DataFile m_file;
    qint64 m_size = 0;
    std::optional<FileSection> m_last;
    Progress m_progress = Opening;
};

void enterAddress(int channel, chInfoType &status)
{
    constexpr int positionsPerBoard = 8;
    const TVBExtParam &ext = shared().extParams[channel];
    status.status = u8(shared().combinedChannels[channel].NumBlocked);
    status.Chan = u8(link::hasWideBoards() ? channel : ext.BrdNr * positionsPerBoard + ext.BrdPos);
    if (link::hasWideBoards())
        status.HiChByte = u8(channel >> 8);
}

} // namespace

Result<void> MakeTestFile(int channel, const ProcedureFile &source, const CompiledProcedure &compiled,
                          chInfoType &startStatus, bool known)
{
    constexpr int makeTestFileFailed = 72;
    VBPositionData &position = shared().positions[channel];
    const FilePointer headerBefore = position.HdrPtr;
    enterAddress(channel, startStatus);
    const dtType start{platform::now(), startStatus};

    SectionWriter writer(channel);
    const Result<void> written =
        base::writeHeldPoints(channel).and_then([&] { return writer.open(); }).and_then([&] {
            return writer.addSection(source, compiled, start);
        });
    if (!written)
        position.HdrPtr = headerBefore;
    if (!written && !known) {
        reportChannelEvent(channel, {.SysEventType = EventType::Fatal,
                                     .SysEventID = makeTestFileFailed,
                                     .P1 = writer.progress(),
                                     .WinErrorStr = written.error()});
    }
    return written;
}

} // namespace engine::start
