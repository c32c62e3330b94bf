#include "engine/dialogs/userfunctions/functionstatus.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/values/numbertexts.h"
#include "engine/exec/expressions/channelitems.h"
#include "engine/exec/expressions/smbwritequeue.h"
#include "engine/exec/supervision/procdata.h"
#include "platform/texts/numbers.h"
#include "records/positionext.h"
#include "records/procedures/stepkind.h"
#include "records/procedures/userdll.h"
#include "records/system.h"
#include "records/vocabulary.h"

namespace engine::dialogs {
namespace {

constexpr int variableCount = std::extent_v<decltype(records::VBPositionDataExt::VarF)>;

QStringList setPointDesignators()
{
    return {"Expression", "Parsed expression", "Flag",       "Current", "Voltage",
            "Power",      "Resistance",        "Error value"};
}

QString flagsText(quint32 flags)
{
    QString text;
    for (int shown = 4; shown <= 32; shown += 4)
        text += base::IntToBinStr(flags >> (32 - shown), 4) + (shown % 8 == 0 && shown < 32 ? " - " : " ");
    return text;
}

QString decimal(double value)
{
    return platform::formatMask(u"0.000", value);
}

QStringList setPointValues(const exec::THandleProcData &data)
{
    const int kind = data.ActiveStep.StepType;
    if (kind != records::StepKind::ChargeFunction && kind != records::StepKind::DischargeFunction)
        return QStringList(setPointDesignators().size(), "-");
    const exec::TSetPoints &points = data.SetPoints;
    return {data.StepFormula.text(),
            points.S,
            QString::asprintf("0x%08X", points.Flag),
            decimal(points.I) + " A",
            decimal(points.V) + " V",
            decimal(points.P) + " W",
            decimal(points.R) + " Ohm",
            QString::number(points.Error)};
}

QString writeBufferText(int channel)
{
    const records::TSystemRecord &system = base::settings();
    if (system.Smart_Battery_Boards + system.SMB2_Boards + system.SMB3_Boards <= 0)
        return {};
    const exec::SmbWriteLoad load = exec::SMBWriteBufferLoad(channel);
    return QString("%1 of %2").arg(load.BufferLoad).arg(load.MaxLoad);
}

} // namespace

QStringList functionDesignators()
{
    QStringList designators = setPointDesignators();
    for (int variable = 1; variable <= variableCount; ++variable)
        designators << QString("Var%1").arg(variable);
    return designators;
}

FunctionStatus functionStatusOf(int channel)
{
    const exec::THandleProcData &data = exec::procData(channel);
    FunctionStatus status{
        .engineVersion = records::versionText(base::GetEngineVersion()),
        .apiVersion =
            QString("%1.%2").arg(records::userDllRevision >> 8).arg(records::userDllRevision & 0xFF),
        .libraryVersion = records::versionText(data.SetPoints.DLLversion),
        .libraryVersionString = data.SetPoints.DLLversionString,
        .globalFlags = flagsText(base::arrays().globalFlags),
        .smbWriteBuffer = writeBufferText(channel),
        .values = setPointValues(data)};
    for (const float variable : base::shared().positionExts[channel].VarF)
        status.values << decimal(variable);

    // The step execution doesn't spell its end formulas out at every pass; that is done here, on demand.
    exec::ChannelItems items(channel, base::shared().status[channel]);
    for (const exec::TActiveEnd &end : data.ActiveEnd) {
        if (end.EndFormula) {
            status.endFormulas << end.EndFormula->text();
            status.parsedEndFormulas << end.EndFormula->ParseSecond(items);
        }
    }
    return status;
}

} // namespace engine::dialogs
