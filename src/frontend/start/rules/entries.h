#pragma once

#include "frontend/start/aim.h"
#include "frontend/start/rules/fieldtexts.h"
#include "records/starttest.h"

#include <QString>

namespace frontend::start {

// The values of Initialization_Screen that have a page of their own.
enum Screen : int { Screen2 = 2, Screen3, Screen4, Screen5, Screen6, Screen7, Screen11 = 11 };

constexpr bool isGeneralScreen(int screen)
{
    return screen == 0 || screen == 1 || screen == 10;
}

// What a field holds, and the field's name, for the focus to go there after a refusal.
template<typename Value>
struct Entry {
    Value value{};
    QString field;
};

struct TypedNumber {
    QString text;
    Unit unit;
    QString field;
};

struct PageEntries {
    Entry<QString> name; // of the data file; on screen 6 the serial number. No field: there is no page.
    Entry<QString> comment;
    Entry<QString> lot;
    Entry<QString> batch;
    Entry<int> chamber; // 0: none is chosen. No field: the page offers none.
    bool needsChamber = false;
    Entry<int> chartType;
};

// Of the general page; the other pages start with these defaults.
struct StartOptions {
    bool suspendedChannel = false;
    double startCycle = 0;
    double cycles = 0;
    double cRate = 0;
    int vGain = 0;
    int canPosition = -1; // from 0
    QString canProfile;
    double parallelR = 0, vDivHiR = 0, vDivLoR = 0;
    bool specificCapacity = false;
    bool absoluteReportTimes = false;
    bool ignoreLostSmb = false;
};

// All that stands in the dialog when Start or Jump is pressed.
struct StartEntries {
    int screen = 0;
    Aim aim;           // its channel is the one that is suspended, or jumps
    QString procedure; // or a regime
    std::vector<TypedNumber> numbers;
    PageEntries page;
    StartOptions options;
    records::TAdvancedStartData advanced{};
    bool atPauseStep = false;
    bool lacksStep = false; // the procedure has no step of that number

    // Which keeps what it was started with.
    bool isOfRunningTest() const { return advanced.JumpStart || options.suspendedChannel; }
};

} // namespace frontend::start
