/*
 * Fills the records through which user libraries learn about the system, a test or a channel. The
 * values come from the shared paths, the channel's position record and the rows of its procedure.
 * Texts go into fixed character fields through setAnsi, paths through setPath. The records for a
 * test and a channel overlap, but take the test name from different fields and the listing from
 * different forms of the procedure.
 */
#include "engine/link/readings/userdllinfo.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/fields.h"
#include "records/position.h"
#include "records/procedures/stepparam.h"
#include "records/procedures/userdll.h"

#include <QFile>

namespace engine::link {
namespace {

using namespace records;
using base::shared;
using platform::fieldText;
using platform::trimmedText;

// For plain texts only; file names need the encoding that setPath gives them.
void setAnsi(std::span<char> field, QStringView text)
{
    platform::setField(field, text, '\0');
}

// As the library can open it.
void setPath(std::span<char> field, const QString &path)
{
    const QByteArray name = QFile::encodeName(platform::nativePath(path));
    // Clearing comes first, so that nothing of a longer earlier path remains behind the new one.
    // The copy then stops at the size of the field.
    std::ranges::fill(field, '\0');
    std::copy_n(name.begin(), std::min<qsizetype>(name.size(), std::ssize(field)), field.begin());
}

// "cell7.001" gives "cell7", and "a.b.c" gives "a". A name without a dot stays whole.
QString beforeFirstDot(const QString &name)
{
    return name.section(u'.', 0, 0);
}

// Sets just these three members, so whatever else the caller has put into the head survives.
void fill(UserDllHead &head)
{
    head.Revision = userDllRevision;
    head.EngineVersion = base::GetEngineVersion();
    head.LibraryVersion = 0;
}

} // namespace

// This record carries its revision and engine version itself, so fill isn't used for it.
void FillUserDllSystemInfo(UserDllSystemInfo &info)
{
    info.Revision = userDllRevision;
    info.EngineVersion = base::GetEngineVersion();
    setAnsi(info.SystemID, shared().paths.SystemID);
    setPath(info.TrevikPath, shared().paths.TrevikPath);
    setPath(info.SysPath, shared().paths.SysPath);
}

void FillUserDllTestInfo(int channel, int step, UserDllTestInfo &info)
{
    const VBPositionData &position = shared().positions[channel];
    // The legacy rows hold the listing as a fixed text of the record's own type, which is assigned
    // below without conversion.
    const auto &rows = base::procRows(channel).legacy;
    fill(info.Head);
    setAnsi(info.SystemID, shared().paths.SystemID);
    // The name comes from LongDref here, but from DataFileName in FillUserDllChannelInfo.
    setAnsi(info.TestName, beforeFirstDot(trimmedText(position.LongDref)));
    setAnsi(info.TestComment, trimmedText(position.TestComment));
    setAnsi(info.ProcName, trimmedText(position.ProcName));
    setAnsi(info.ProcComment, trimmedText(position.ProcComment));
    info.Now = platform::now();
    setPath(info.TrevikPath, shared().paths.TrevikPath);
    setPath(info.SysPath, shared().paths.SysPath);
    setPath(info.ProcPath, shared().paths.ProcPath);
    // Step 0 has its listing in row 1. The sign is tested too, because step -1 would otherwise ask
    // for row 0. A step beyond the procedure gets an empty listing.
    info.Listing = step >= 0 && rows.has(step + 1) ? rows[step + 1].Listing : Text8<80>{};
    info.CrateVal = position.CrateVal;
}

void FillUserDllChannelInfo(int channel, int step, UserDllChannelInfo &info)
{
    const VBPositionData &position = shared().positions[channel];
    // These rows hold the listing as a QString, so it passes through setAnsi like the other texts.
    const auto &rows = base::procRows(channel).text;
    fill(info.Head);
    setAnsi(info.SystemID, shared().paths.SystemID);
    setAnsi(info.TestName, beforeFirstDot(trimmedText(position.DataFileName)));
    setAnsi(info.TestComment, fieldText(position.TestComment));
    setAnsi(info.ProcName, fieldText(position.ProcName));
    setAnsi(info.ProcComment, fieldText(position.ProcComment));
    info.Now = platform::now();
    setPath(info.TrevikPath, shared().paths.TrevikPath);
    setPath(info.SysPath, shared().paths.SysPath);
    setPath(info.ProcPath, shared().paths.ProcPath);
    // Rows are one ahead of steps here as well, and an empty text replaces a listing that isn't
    // there.
    setAnsi(info.Listing, step >= 0 && rows.has(step + 1) ? rows[step + 1].Listing : QString());
    info.CrateVal = position.CrateVal;
    info.Vrate = position.Vrate;
    info.Prate = position.Prate;
    info.Rrate = position.Rrate;
    info.Mass = position.Mass;
    info.Volume = position.Volume;
    info.Area = position.Area;
}

} // namespace engine::link
