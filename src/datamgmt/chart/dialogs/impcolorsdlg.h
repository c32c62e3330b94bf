#pragma once

#include "datamgmt/core/content/chartcontent.h"
#include "widgets/windows/dialog.h"

namespace datamgmt {

// "Select color": the colour of each spectrum of a curve. OK stores into the curve.
class TImpColorsDlg : public widgets::Dialog
{
public:
    TImpColorsDlg(TCurveSettings &curve, QWidget *parent);

private:
    class Model;
};

} // namespace datamgmt
