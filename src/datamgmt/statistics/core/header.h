#pragma once

#include "formats/datafile/readdata.h"

namespace datamgmt {

// The texts above the grid.
struct StatisticsHeader {
    QString name, channel, tester, procedure, description, started, ended, comment, cycle;
    bool withCycle = false; // its line belongs in text files and on paper

    void take(const formats::THeaderData &header); // all but the dates and the cycle
};

// Where such a text stands, and what stands before it in the window, in text files and on paper.
struct HeaderLine {
    QString StatisticsHeader::*text;
    const char *label; // the object name
    const char *caption, *textCaption, *paperCaption;
    bool isOnTheRight;
};

namespace headerlines {
using H = StatisticsHeader;
inline constexpr HeaderLine name{&H::name, "NameLabel", "Name:", "Name:", "Name:", false};
inline constexpr HeaderLine channel{&H::channel, "ChLabel", "Channel(s):", "Channel:", "Channel(s):", false};
inline constexpr HeaderLine tester{&H::tester, "IDLabel", "Tester:", "Tester", "Tester:", false};
inline constexpr HeaderLine comment{&H::comment, "CommentLabel", "Comment:", "Comment:", "Comment:", false};
inline constexpr HeaderLine procedure{
    &H::procedure, "ProcLabel", "Procedure:", "Procedure", "Procedure:", true};
inline constexpr HeaderLine description{
    &H::description, "DescLabel", "Description:", "Description", "Description:", true};
inline constexpr HeaderLine started{
    &H::started, "StartLabel", "Data start date:", "Started", "Test start date:", true};
} // namespace headerlines

} // namespace datamgmt
