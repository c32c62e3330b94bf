#include "formation/core/start/scannedtray.h"

#include "formats/formation/formationfile.h"
#include "formats/formation/trayload.h"
#include "formats/formation/trayxml.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

namespace formation {
namespace {

constexpr char startExtension[] = ".TRAY_BC";

// With regimes, the start files of T17.TRAY are T17.0.TRAY_BC and so on, by the step at which each run
// started.
struct StartFile {
    int step;
    QString path;
};

std::vector<StartFile> startFilesOf(const TShellSettings &settings, const QString &barcode)
{
    const QString folder = formats::trayFolder(settings.BarcodePath);
    const qsizetype before = platform::baseNameOf(barcode).size() + 1;
    std::vector<StartFile> files;
    for (const QString &name :
         platform::findFiles(folder, platform::baseNameOf(barcode) + ".*" + startExtension)) {
        const QString middle = name.sliced(before).chopped(qsizetype(std::strlen(startExtension)));
        if (const auto step = platform::parseInt(middle))
            files.push_back({*step, folder + u'\\' + name});
    }
    std::ranges::sort(files, {}, &StartFile::step);
    return files;
}

// Where the tray goes on; without a procedure it begins anew.
Result<formats::TrayRegime> checkRegime(const TShellSettings &settings, const SystemState &state,
                                        const QString &barcode, const formats::TrayLoadFile &file)
{
    const bool isRunning = std::ranges::any_of(state.trays, [&](const Tray &tray) {
        return tray.isInUse() && tray.run.TrayBarcode.compare(barcode, Qt::CaseInsensitive) == 0;
    });
    if (isRunning)
        return failure("This TRAY is actively running and cannot be started.");
    if (file.loadDateTime.isEmpty())
        return failure("No load date time in TRAY file");

    const std::vector<StartFile> starts = startFilesOf(settings, barcode);
    if (starts.empty())
        return {};
    const auto last = formats::readTrayStartFile(starts.back().path);
    if (!last)
        return failure(last.error());
    const bool isLoadedAnew = last->loadDateTime != file.loadDateTime;
    const QString result = settings.XMLPushPath + u'\\' + last->fileName;
    if (!platform::isPlainFileName(last->fileName) || !platform::fileExists(result)) {
        if (isLoadedAnew)
            return {};
        return failure(QString("The last result of this TRAY, %1, is not in %2 yet.")
                           .arg(last->fileName, settings.XMLPushPath));
    }
    if (const auto owner = formats::trayBarcodeIn(result);
        owner && owner->compare(barcode, Qt::CaseInsensitive) != 0) {
        if (isLoadedAnew)
            return {};
        return failure(QString("%1 is the result of another TRAY. Move it elsewhere, so that the last result "
                               "of this one can take its place.")
                           .arg(result));
    }
    auto regime = formats::ReadXMLRegimeInfo(result);
    if (!regime)
        return isLoadedAnew ? Result<formats::TrayRegime>() : failure(regime.error());
    if (!isLoadedAnew && regime->nextProcedure.isEmpty())
        return failure("No more procedures to run for this TRAY");
    // The cells before these had another regime.
    if (isLoadedAnew && regime->RegimeName.compare(file.regimeName, Qt::CaseInsensitive) != 0)
        return {};
    return regime;
}

QStringList barcodesFor(const formats::TTrayPos &place, const formats::TrayLoadFile &file)
{
    QStringList barcodes(place.Channels);
    for (const formats::TrayLoadFile::Cell &cell : file.cells) {
        if (cell.cell >= 1 && cell.cell <= place.Channels)
            barcodes[cell.cell - 1] = cell.barcode;
    }
    return barcodes;
}

} // namespace

Result<ScannedTray> loadScannedTray(const TShellSettings &settings, const SystemState &state,
                                    const formats::TTrayPos &place, const QString &barcode)
{
    if (!platform::isPlainFileName(barcode))
        return failure("Could not locate the TRAY file");
    const auto content = platform::readFile(formats::trayFolder(settings.BarcodePath) + u'\\' + barcode);
    if (!content)
        return failure(content.error());
    const formats::TrayLoadFile file = formats::decodeTrayLoadFile(*content);
    ScannedTray tray{
        .loadFile = *content, .cellBarcodes = barcodesFor(place, file), .loadDateTime = file.loadDateTime};

    formats::TrayRegime regime;
    if (settings.BarcodeType == 4) {
        auto checked = checkRegime(settings, state, barcode, file);
        if (!checked)
            return failure(checked.error());
        regime = *std::move(checked);
    }
    if (regime.nextProcedure.isEmpty())
        regime = {.RegimeName = file.regimeName,
                  .RegimeStep = 0,
                  .nextProcedure = file.regimeProcedures.value(0)};
    if (!regime.RegimeName.isEmpty() && !regime.nextProcedure.isEmpty()) {
        tray.RegimeName = regime.RegimeName;
        tray.RegimeStep = regime.RegimeStep;
        tray.procedure = regime.nextProcedure;
    }
    return tray;
}

Result<void> prepareTrayFolder(const TShellSettings &settings)
{
    if (settings.BarcodePath.isEmpty() || !platform::folderExists(settings.BarcodePath))
        return failure("You must specify a valid barcode server folder in the system settings.");
    const QString folder = formats::trayFolder(settings.BarcodePath);
    if (!platform::makeFolders(folder))
        return failure("Could not create the required " + folder + "\\ folder");
    return {};
}

Result<void> storeTrayStart(const TShellSettings &settings, const TrayRun &run, int TrayPosNo,
                            const QString &loadDateTime)
{
    const bool hasRegimes = settings.BarcodeType == 4;
    if (run.TrayBarcode.isEmpty() || (settings.BarcodeType != 3 && !hasRegimes))
        return {};
    if (!platform::isPlainFileName(run.TrayBarcode))
        return failure(QString("The tray barcode \"%1\" can't name a file.").arg(run.TrayBarcode));
    formats::TrayStartFile start{.fileName = formats::formationFileName(run.TestName, TrayPosNo) + ".XML",
                                 .systemId = settings.SystemID};
    QString name = run.TrayBarcode;
    if (hasRegimes) {
        start.loadDateTime = loadDateTime;
        const int step = std::max(run.RegimeStep, 0);
        name = QString("%1.%2").arg(platform::baseNameOf(run.TrayBarcode)).arg(step);
        if (step == 0) {
            for (const StartFile &old : startFilesOf(settings, run.TrayBarcode)) {
                if (!platform::removeFile(old.path))
                    return failure("Could not delete the last tray file");
            }
        }
    }
    return platform::replaceFile(formats::trayFolder(settings.BarcodePath) + u'\\' + name + startExtension,
                                 formats::encodeTrayStartFile(start));
}

} // namespace formation
