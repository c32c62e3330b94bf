#pragma once

#include "platform/result.h"

#include <QFlags>
#include <QString>

namespace labels {

// What the label printer knows of the tester on this computer; all empty without one.
struct TSettings {
    int FormBarcodeType = 0; // 1 to 4, as the formation shell has it
    int MaxTrays = 0;        // tray locations
    int MaxChans = 0;
    int ChannelNumberOffset = 0;
    int SystemType = 0;
    QString TrevikPath;
    QString SystemPath;
    bool ShellR210 = false;
    bool ShellR290A = false;

    QString procedureFolder() const { return TrevikPath + "\\Procedur"; }
    QString regimeFolder() const { return procedureFolder() + "\\RegimeFiles"; }
};

// A production shell starts the program with its name.
enum class Shell { None, Limnar, Zelmo };
Shell shellNamed(const QString &argument);

// What can't be read is told, and the rest counts.
TSettings ReadSettings(Shell shell);

enum LabelKind {
    ChannelLabels = 1,
    LocationLabels = 2,
    TrayLabels = 4,
    CarrierLabels = 8,
    CommandLabels = 16,
    ProcedureLabels = 32,
    OperatorLabels = 64,
    CustomLabels = 128,
    LotLabels = 256,
};
Q_DECLARE_FLAGS(LabelKinds, LabelKind)
Q_DECLARE_OPERATORS_FOR_FLAGS(LabelKinds)

// The labels that such a laboratory has a use for.
LabelKinds offeredLabels(const TSettings &settings, Shell shell);

} // namespace labels
