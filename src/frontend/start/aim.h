#pragma once

#include <QString>

#include <array>
#include <set>

namespace frontend {

// What the operator looked at when he chose a command. It is handed on to where the command is carried out,
// and acts there, whatever has been clicked, scanned or selected since.
struct Aim {
    enum class From {
        Overview, // a tab that shows all channels
        CellMenu, // the menu of one cell there
        Detailed,
        Chart,
        Label,
    };

    int channel = 0;
    From from = From::Overview;
    QString test;                  // the name of its data file
    QString procedure;             // that runs, which may be one that its own has called
    bool stood = false;            // somebody or something had stopped it
    bool isBeingSuspended = false; // by somebody, and its board had yet to tell of that
    int step = 0;                  // from 0
    std::array<qint16, 4> loops{};
    std::set<int> toStart; // the channels that "Start test" is for

    // "Detailed" and a label show nothing of the others.
    bool isForOneChannel() const { return from == From::Detailed || from == From::Label; }
};

// As it is now.
Aim aimAt(int channel, Aim::From from = Aim::From::Overview);

// How much of it a command needs as it was. Each holds for those before it, too.
enum class Needed { SameTest, NotStopped, SameProcedure, SameStep };

// The sentence that tells what has changed; empty if all that is needed is as it was.
QString changeSince(const Aim &aim, Needed needed);
// Tells the operator that the command wasn't carried out for that. Whether it may be.
bool requireUnchanged(const Aim &aim, Needed needed);

// Asks where `channels` would start in place of those that "Start test" was chosen for. `offersSuspended`: he
// can tick "Start suspended channel" instead.
bool confirmStartOf(const std::set<int> &channels, const Aim &aim, bool offersSuspended);

} // namespace frontend
