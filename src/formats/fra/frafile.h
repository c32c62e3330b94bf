#pragma once

#include "formats/fra/binaryfiles.h"
#include "formats/fra/modulab.h"

#include <variant>

// The file that an FRA or EDA step names, in its five forms.
namespace formats {

enum class FraType { None, Eda, InHouse, ParStat, Solartron1260, Solartron1470, ModuLab };

// For the ParSTAT and the two Solartron analyzers, each of which has only some of the keys.
struct FraSetupText {
    QString Comment;
    FraType FRAType = FraType::None;
    bool galvanostatic = false;
    int DataQuality = 1;
    int MeasDelay = 0; // seconds
    QString Range;
    QString BandWidth;
    QString IntegrationTime = "1";
    double dcLevel = 0;   // A or V
    int PotentialVs = -1; // 0 open circuit, 1 reference
    double currentLimit = 0;
    QString Amplitude = "10"; // mV or mA RMS
    QString InitFreq = "10000", EndFreq = "1";
    int StepPerDec = 3;
};

// Stands for an experiment that was prepared with the ModuLab's own software.
struct ModuLabImport {
    static constexpr char nameOfTest[] = "TBD"; // the result file is named when the test runs

    QString experimentPath;
    QString resultFile;
};

using FraFile = std::variant<EdaFile, InHouseFraFile, FraSetupText, ModuLabExperiment, ModuLabImport>;

// The content decides the form, not the extension.
Result<FraFile> parseFraFile(const QByteArray &content);
QByteArray fraFileContent(const FraFile &file);

QString fraExtension(FraType type);

} // namespace formats
