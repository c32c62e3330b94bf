#include "editors/waveform/windows/mainform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(1, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"TvkWaveForm", ownVersion, "office-chart-line"}, [] {
        waveform::TMainForm window(QApplication::arguments().value(1));
        window.showMaximized();
        return QApplication::exec();
    });
}
