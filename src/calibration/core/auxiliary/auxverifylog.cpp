#include "calibration/core/auxiliary/auxverifylog.h"

#include "platform/files.h"

namespace calibration {

Result<void> CreateAuxiliaryLog(const Tester &tester, bool withUncertainties)
{
    const QString path = tester.paths().inSystem("Auxiliary Verify Log.txt");
    QString titles = "Cal_Type\tPanel\tPos\tAux1\tSet1\tAux2\tSet2\tAux3\tSet3\tUnit\tCal Date";
    if (withUncertainties)
        titles += "\tUnc1\tUnc2\tUnc3";
    if (!platform::isMissing(path)) {
        if (!withUncertainties)
            return {};
        return platform::readLines(path).and_then([&](QStringList lines) {
            if (lines.isEmpty())
                lines << titles;
            lines.front() = titles;
            return platform::replaceLines(path, lines);
        });
    }
    constexpr std::size_t panelsOfLog = 8;
    QStringList lines{titles};
    for (const records::AiBoardParam &board : tester.AiBoardParams.all()) {
        for (int panel = 1; const records::AiPanelParam &each : std::span(board.Panel).first(panelsOfLog)) {
            for (const char *type : {"_Pre-Cal", "Post-Cal"}) {
                for (int position = 1; each.Kind != 0 && position <= records::auxInputsPerPanel; ++position)
                    lines << QString("%1\t%2\t%3\t0\t0\t0\t0\t0\t0\t-\t30 Dec 1899")
                                 .arg(type)
                                 .arg(panel)
                                 .arg(position);
            }
            ++panel;
        }
    }
    return platform::replaceLines(path, lines);
}

} // namespace calibration
