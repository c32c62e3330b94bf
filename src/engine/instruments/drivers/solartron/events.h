#pragma once

namespace engine::instruments {

// System events. events/sentences.cpp has their sentences and tells how to take a new number.
namespace SolartronEvent {
enum : int {
    InterfaceSilent = 901,
    InterfaceFailsTest = 902,
    WrongIdentity = 903,
    AnalyzerSilent = 905,
    AnalyzerFailsTest = 906,
    AnalyzerTellsNoError = 907,
    AnalyzerHasError = 908,
    NoPolarization = 909,
    AnalyzerErrorInSweep = 910,
    InterfaceErrorInSweep = 911,
    NoData = 912,
    CannotConnect = 914,
    WrongFileType = 915,
    NoFile = 916,
    InterfaceRestarted = 919,
};
} // namespace SolartronEvent

} // namespace engine::instruments
