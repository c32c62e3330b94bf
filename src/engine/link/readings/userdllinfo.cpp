#include "engine/link/readings/userdllinfo.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/fields.h"
#include "records/position.h"
#include "records/procedures/stepparam.h"
#include "records/procedures/userdll.h"

namespace engine::link {
namespace {

using namespace records;
using base::shared;
using platform::fieldText;
using platform::trimmedText;

void setAnsi(std::span<char> field, QStringView text)
{
    platform::setField(field, text, '\0');
}

void setLowBytes(std::span<char> field, QStringView text)
{
    std::ranges::fill(field, '\0');
    std::ranges::transform(text.left(std::ssize(field)), field.begin(),
                           [](QChar each) { return char(each.cell()); });
}

QString beforeFirstDot(const QString &name)
{
    return name.section(u'.', 0, 0);
}

void fill(UserDllHead &head)
{
    head.Revision = userDllRevision;
    head.EngineVersion = base::GetEngineVersion();
    head.LibraryVersion = 0;
}

} // namespace

void FillUserDllSystemInfo(UserDllSystemInfo &info)
{
    info.Revision = userDllRevision;
    info.EngineVersion = base::GetEngineVersion();
    setAnsi(info.SystemID, shared().paths.SystemID);
    setLowBytes(info.TrevikPath, shared().paths.TrevikPath);
    setLowBytes(info.SysPath, shared().paths.SysPath);
}

void FillUserDllTestInfo(int channel, int step, UserDllTestInfo &info)
{
    const VBPositionData &position = shared().positions[channel];
    const auto &rows = base::procRows(channel).legacy;
    fill(info.Head);
    setAnsi(info.SystemID, shared().paths.SystemID);
    setAnsi(info.TestName, beforeFirstDot(trimmedText(position.LongDref)));
    setAnsi(info.TestComment, trimmedText(position.TestComment));
    setAnsi(info.ProcName, trimmedText(position.ProcName));
    setAnsi(info.ProcComment, trimmedText(position.ProcComment));
    info.Now = platform::now();
    setAnsi(info.TrevikPath, shared().paths.TrevikPath);
    setAnsi(info.SysPath, shared().paths.SysPath);
    setAnsi(info.ProcPath, shared().paths.ProcPath);
    info.Listing = step >= 0 && rows.has(step + 1) ? rows[step + 1].Listing : Text8<80>{};
    info.CrateVal = position.CrateVal;
}

void FillUserDllChannelInfo(int channel, int step, UserDllChannelInfo &info)
{
    const VBPositionData &position = shared().positions[channel];
    const auto &rows = base::procRows(channel).text;
    fill(info.Head);
    setAnsi(info.SystemID, shared().paths.SystemID);
    setAnsi(info.TestName, beforeFirstDot(trimmedText(position.DataFileName)));
    setLowBytes(info.TestComment, fieldText(position.TestComment));
    setLowBytes(info.ProcName, fieldText(position.ProcName));
    setLowBytes(info.ProcComment, fieldText(position.ProcComment));
    info.Now = platform::now();
    setLowBytes(info.TrevikPath, shared().paths.TrevikPath);
    setLowBytes(info.SysPath, shared().paths.SysPath);
    setLowBytes(info.ProcPath, shared().paths.ProcPath);
    setLowBytes(info.Listing, step >= 0 && rows.has(step + 1) ? rows[step + 1].Listing : QString());
    info.CrateVal = position.CrateVal;
    info.Vrate = position.Vrate;
    info.Prate = position.Prate;
    info.Rrate = position.Rrate;
    info.Mass = position.Mass;
    info.Volume = position.Volume;
    info.Area = position.Area;
}

} // namespace engine::link
