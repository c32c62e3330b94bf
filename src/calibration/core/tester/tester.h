#pragma once

#include "calibration/core/tester/recordtable.h"
#include "calibration/core/tester/systemsettings.h"
#include "records/channelnumbers.h"
#include "records/channelstate.h"
#include "records/forward.h"

// The tester as its files describe it. Channels and boards count from 0 here, and the operator reads the
// channels' shownNumber(). Tables that programs read have it without the offset.
namespace calibration {

struct Paths {
    QString TrevikPath; // the installation's root
    QString SystemPath; // this system's folder
    QString SystemID;

    QString inSystem(const char *name) const { return SystemPath + u'\\' + name; }
};

class Tester
{
public:
    Tester();
    ~Tester();

    // Sizes and reads every table. One sentence for each file that is not as it should be; the others are
    // read all the same. Fails without System.ini.
    Result<QStringList> load(const Paths &where);
    // After a change of the number of channels or boards.
    QStringList reloadTables();
    // After channels were given other positions.
    void mapChannels();

    const Paths &paths() const { return m_paths; }

    SystemSettings settings;
    RecordTable<records::ChParm> ChParms;                   // ChData.cfg
    RecordTable<records::ExtParam> ExtParams;               // Ext.cfg
    RecordTable<records::BrdTypeStruct> BrdTypes;           // Brd.cfg
    RecordTable<records::StoredCombChan> CombChans;         // combCh.cfg
    RecordTable<records::PositionData> PosData;             // Position.dat
    RecordTable<records::AiBoardParam> AiBoardParams;       // AiData.cfg
    RecordTable<records::AIextThermParam> AIextThermParams; // AIextTherm.cfg

    int channelCount() const { return settings.MaxChannels; }
    int shownNumber(int channel) const
    {
        return int(records::shownNumber(channel, settings.ChannelNumberOffset));
    }
    int channelOfShown(int number) const
    {
        return int(records::channelOfShown(number, settings.ChannelNumberOffset));
    }
    int positionsPerBoard() const;
    int boardOf(int channel) const;
    // For people. The tab of the boards goes by their addresses, as their switches do.
    QString shownPlace(int channel) const;
    std::vector<int> channelsOf(int board) const;
    std::optional<int> channelAt(int board, int position) const;
    const records::BrdTypeStruct &boardTypeOf(int channel) const;

    records::ChannelState stateOf(int channel) const;
    // Whatever such a channel gets would end or spoil its test, or drive a cell that waits to be taken out.
    // One that is blocked drives the cell of the channel that has taken it over.
    bool mayHoldTest(int channel) const;
    bool isCombined(int channel) const;
    // Not with a channel on which a test may still run: whoever polls its board would lose its data points.
    bool mayPoll(int board) const;

private:
    Paths m_paths;
    std::vector<std::optional<int>> m_channelMap;
};

} // namespace calibration
