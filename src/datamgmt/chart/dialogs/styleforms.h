#pragma once

#include "datamgmt/core/content/chartcontent.h"
#include "widgets/windows/dialog.h"

// The small dialogs of a chart's settings. OK stores into what each was given; Cancel leaves it alone.
namespace datamgmt {

class TGridStyleForm : public widgets::Dialog
{
public:
    TGridStyleForm(TGridStyle &style, QWidget *parent);
};

// Of the labels at an axis.
class TAxisFormatForm : public widgets::Dialog
{
public:
    TAxisFormatForm(TAxisSettings &axis, QWidget *parent);
};

class TLegendSetForm : public widgets::Dialog
{
public:
    TLegendSetForm(TChartSettings &settings, QWidget *parent);
};

// Where an axis stands when nobody moves it; X is the one behind the Y axes.
constexpr int standardPositionOf(int axis)
{
    return axis == LeftAxis || axis == RightAxis ? 4 : 12;
}

class TAxisPosForm : public widgets::Dialog
{
public:
    TAxisPosForm(int axis, int &position, QWidget *parent);
};

// A font that this computer lacks keeps its name.
class FontForm : public widgets::Dialog
{
public:
    FontForm(printing::TFont &font, QWidget *parent);
};

// Whether it was accepted.
template<typename Form, typename... Arguments>
bool runForm(Arguments &&...arguments)
{
    Form form(std::forward<Arguments>(arguments)...);
    return widgets::runModal(form);
}

} // namespace datamgmt
