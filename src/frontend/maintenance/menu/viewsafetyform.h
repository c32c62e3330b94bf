#pragma once

#include "widgets/windows/dialog.h"

#include <array>

namespace controls {
class FloatEditX;
}

namespace frontend {

// A channel's limits, to look at. Not modal: its owner shows it and then names the channel.
class ViewSafetyForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit ViewSafetyForm(QWidget *parent = nullptr);

    void ShowSafetyData(int channel); // from 0

private:
    std::array<controls::FloatEditX *, 14> m_specs{};
};

} // namespace frontend
