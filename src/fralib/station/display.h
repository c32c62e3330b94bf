#pragma once

#include "fralib/files/companions.h"

#include <QSize>

namespace fralib {

// What TFRAEngine tells a station's windows. As it stands it shows nothing. See readouts.h for the texts.
class StationDisplay
{
public:
    virtual ~StationDisplay() = default;

    virtual void ShowUnitStatus(int /*FRANum*/, const records::TFRAStat &) {}
    virtual void ClearUnitStatus(int /*FRANum*/) {}
    virtual void RefreshWorkGrid() {}
    virtual void SizeWorkGrid(int /*FRANum*/, QSize /*columns and rows*/) {}

    virtual bool isCharted(int /*FRANum*/, int /*Slot*/) const { return false; }
    virtual void CloseLiveChart() {}
    virtual void ReloadLiveChart(const QString & /*FileName*/) {}
    virtual void plotWaveform(const Waveform &) {}

    virtual void TestModeEvent(const records::TFRA01_Recv &) {} // for a BoardTest
    virtual void FCalPoint(const records::TFRA01_Recv &) {}
};

} // namespace fralib
