#pragma once

#include "datamgmt/chart/chartwindow.h"

namespace datamgmt {

// An impedance chart with the commands that only spectra need.
class ImpedanceWindow : public ChartWindow
{
public:
    explicit ImpedanceWindow(Shell &shell);

private:
    void addSpectrumItems();
    void stepThroughSpectra(int step);
    void NyquistAdjust1Click();
    void ViewImpedanceData1Click();
};

} // namespace datamgmt
