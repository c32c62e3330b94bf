/*
 * Plays several programs within one process: each Program opens its own handle on the same shared
 * block and closes it at the end of its scope. The tests let such programs come and go with
 * different channel counts, flush, and interleave their writes, to show that none undoes the work
 * of another.
 */
#include "memshare/memshare.h"

#include "records/status.h"
#include "testing/support.h"

using namespace memshare;

namespace {

// Derives from the handle, so its address can be passed to the library's calls directly.
struct Program : TMemShareData {
    explicit Program(int channels) : TMemShareData{} { EXPECT_EQ(InitMemShare(this, channels), done); }
    ~Program() { CloseMemShare(this); }

    void publish(int channel, int record)
    {
        const records::chInfoType status{.Rec_Number = record};
        EXPECT_EQ(SetChInfo(this, channel, &status), done);
    }

    int recordOf(int channel) const
    {
        records::chInfoType status{};
        return GetChInfo(this, channel, &status) == done ? status.Rec_Number : -1;
    }
};

TEST(MemShare, ASecondInstanceWithFewerChannelsChangesNothing)
{
    Program tester(64);
    tester.publish(1, 11);
    tester.publish(64, 22);
    // The temporary closes its handle at the end of the statement, while `tester` keeps the block
    // open.
    EXPECT_EQ(Program(8).recordOf(1), 11);
    EXPECT_EQ(Program(8).recordOf(9), -1);
    EXPECT_EQ(Program(64).recordOf(64), 22);
}

TEST(MemShare, WhatWasFlushedOutlastsAllProgramsWhoeverComesBackFirst)
{
    {
        Program tester(64);
        tester.publish(64, 22);
        EXPECT_EQ(FlushToFile(&tester), done);
        // Never flushed, so 23 is gone once the last handle closes, and 22 is what comes back.
        tester.publish(64, 23);
    }
    // Flushing with 8 channels must leave the record of channel 64 in the file.
    Program small(8);
    small.publish(1, 5);
    EXPECT_EQ(FlushToFile(&small), done);
    small.publish(1, 6);
    // Growing from 8 to 64 restores only channels 9 to 64. Channel 1 keeps 6 from the block,
    // although the file says 5.
    const Program tester(64);
    EXPECT_EQ(tester.recordOf(64), 22);
    EXPECT_EQ(tester.recordOf(1), 6);
}

TEST(MemShare, WritingTheFlagsBackKeepsWhatAnotherProgramChangedMeanwhile)
{
    Program tester(8), shell(8);
    quint32 ofTester = 0, ofShell = RemoteRequests | ShowTester;
    SetFlagsInfo(&shell, &ofShell);
    GetFlagsInfo(&tester, &ofTester);
    GetFlagsInfo(&shell, &ofShell);

    SetFlagsInfo(&tester, &(ofTester &= ~ShowTester));
    // The shell still holds ShowTester, which the tester has just cleared. As the shell knew that
    // bit already, only ShutDownTester counts as its change, and ShowTester stays cleared.
    SetFlagsInfo(&shell, &(ofShell |= ShutDownTester));
    SetFlagsInfo(&tester, &(ofTester &= ~RemoteRequests));
    GetFlagsInfo(&tester, &ofTester);
    EXPECT_EQ(ofTester, ShutDownTester);
}

TEST(MemShare, TheAnswerToAStartKeepsAStopThatArrivedMeanwhile)
{
    const Program tester(8), shell(8);
    const ShellRemoteRequest read{.Command = RemoteCommand::Start}, served{};
    ShellRemoteRequest shared{.Request = RemoteRequest::Stop, .Command = RemoteCommand::Start};
    SetRemoteInfo(&shell, 8, &shared);
    AnswerRemoteInfo(&tester, 8, &read, &served);
    GetRemoteInfo(&shell, 8, &shared);
    EXPECT_EQ(shared.Request, RemoteRequest::Stop);
    EXPECT_EQ(shared.Command, RemoteCommand::None);
}

TEST(MemShare, CallsWithoutAnOpenBlockAreHarmless)
{
    TMemShareData handle{};
    records::chInfoType status{};
    // Zero channels are refused, so the handle stays unopened for the calls that follow.
    EXPECT_EQ(InitMemShare(&handle, 0), failed);
    EXPECT_EQ(GetChInfo(&handle, 1, &status), failed);
    EXPECT_EQ(SetChInfo(nullptr, 1, &status), failed);
    EXPECT_EQ(FlushToFile(&handle), failed);
    EXPECT_EQ(CloseMemShare(&handle), failed);
    EXPECT_EQ(Program(8).recordOf(0), -1);
}

} // namespace
