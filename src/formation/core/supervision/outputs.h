#pragma once

#include "formation/core/model.h"

namespace formation {

struct Completion {
    bool withFaults = false; // counts too
    bool isSignalled = true; // by alarms and lamps; contacts open in any case
};

// What a tray does with the digital outputs of its controller board: cell contacts, alarms, the lamp of a
// complete tray. Each call returns whether the output has to be sent.
class TrayOutputs
{
public:
    TrayOutputs(quint16 DigOutOption, int StartChannel);

    int board() const { return m_board; }
    bool movesContacts() const { return m_special == ContactControl; }
    bool keepsContacts() const { return (m_option & ContactControl128) && m_option < 128; } // also at rest
    bool hasContacts() const { return movesContacts() || keepsContacts(); }

    // A board that was reset has lost its outputs, so contacts that are to move are sent in any case.
    bool start(BoardOutput &output) const;
    bool openContacts(BoardOutput &output) const;
    bool end(BoardOutput &output) const;
    bool changeStatus(TrayStatus before, TrayStatus now, Completion completion, BoardOutput &output) const;
    bool nearlyComplete(BoardOutput &output) const;

private:
    enum Special { Standard = 0, ContactControl = 2, CustomOption003 = 3, TrayCompleteSignal = 4 };
    enum Option : quint8 { AlarmWhenComplete = 1, AlarmWhenNearlyComplete = 2, ContactControl128 = 4 };

    bool closeContacts(BoardOutput &output) const;
    bool complete(bool isSignalled, BoardOutput &output) const;

    const quint16 m_option;
    const int m_special;
    const int m_board;
    const int m_place;       // of its first channel among the board's 256
    const quint8 m_trayBit;  // 0 for a tray that begins at no multiple of 32
    const quint8 m_alarmBit; // shared by the trays of a half
    const quint8 m_alarmMask;
    const quint8 m_contactBit;
};

} // namespace formation
