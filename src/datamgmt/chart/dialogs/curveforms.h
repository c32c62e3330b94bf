#pragma once

#include "datamgmt/core/content/chartcontent.h"
#include "widgets/windows/dialog.h"

// What only some curves have, edited from their line in the data file settings.
namespace datamgmt {

class DerivativeForm : public widgets::Dialog
{
protected:
    struct Texts {
        QString name, title, stepField, step, unit;
    };
    DerivativeForm(const Texts &texts, TCurveSettings &curve, int lastInput, QWidget *parent);
};

class TRefSetForm : public DerivativeForm
{
public:
    TRefSetForm(TCurveSettings &curve, int lastInput, QWidget *parent)
        : DerivativeForm({"RefSetForm", "Reference Settings", "dVEdit", "Min. dV", "mV"}, curve, lastInput,
                         parent)
    {}
};

class TDiffVolSetForm : public DerivativeForm
{
public:
    TDiffVolSetForm(TCurveSettings &curve, int lastInput, QWidget *parent)
        : DerivativeForm({"DiffVolSetForm", "Differential voltage settings ", "dQEdit", "Min. dQ", "mAh"},
                         curve, lastInput, parent)
    {}
};

// Of the calculated potential.
class TRefSet2Form : public widgets::Dialog
{
public:
    TRefSet2Form(TCurveSettings &curve, int lastInput, QWidget *parent);
};

// Of a battery's register whose bits have a meaning each.
class TSMBbitsForm : public widgets::Dialog
{
public:
    TSMBbitsForm(TCurveSettings &curve, const QString &field, QWidget *parent);
};

} // namespace datamgmt
