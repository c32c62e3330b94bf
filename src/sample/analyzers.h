#pragma once

#include "platform/files/inifile.h"

#include <vector>

// One impedance analyzer of each type: the EDA board for channels 1 to 8, and the others for four channels
// each.
namespace sample {

struct AnalyzerUse {
    const char *sweep; // as an FRA step names it
    const char *procedure;
    const char *description;
};

void addAnalyzers(platform::IniFile &systemIni);
std::vector<std::pair<QString, QByteArray>> analyzerSweeps();
std::vector<AnalyzerUse> analyzerUses();

} // namespace sample
