#pragma once

#include "datamgmt/tests/clientfixture.h"
#include "printing/tests/support/printing.h"

namespace test {

// What the operator enters at the start of a discharge test, by the format's offsets.
inline QByteArray dischargeData(float TestEndV = 1.5, const QByteArray &LOTno = "Lot 7")
{
    QByteArray data(609, ' ');
    legacy::put(data, 0, std::array<quint16, 2>{2, 0});
    legacy::put(data, 260, 3.9f);
    legacy::put(data, 289, std::array{TestEndV, 21.5f, 0.0f});
    const std::pair<int, QByteArray> texts[] = {{4, "Stored in the cold"},
                                                {264, "24h/d"},
                                                {301, LOTno},
                                                {351, "T1"},
                                                {401, "Fresh"},
                                                {451, "North"},
                                                {501, "LR6"},
                                                {551, "3.9 Ohm"}};
    for (const auto &[offset, text] : texts)
        data.replace(offset, text.size(), text);
    return data;
}

struct Discharge {
    QByteArray initialData = dischargeData();
    double fromVolts = 1.95, voltsPerMinute = 0.1;
    int minutes = 10;
};

// The client, from which reports are printed as its user does it.
class ReportsClient : public Client
{
protected:
    // Rests at 0.03 V above, and then falls evenly with a record a minute, and 0.01 Ah and
    // 0.015 Wh in each.
    static QString putDischarge(const QString &name, const Discharge &cell = {})
    {
        legacy::FileBuilder file(
            {.steps = {{"  Rest  "}, {"Dischrge"}, {"  End   "}}, .initialData = cell.initialData});
        int number = 0;
        for (const int endCode : {0, 130})
            file.add({.number = ++number,
                      .mode = 4,
                      .endCode = endCode,
                      .seconds = endCode ? 600.0 : 0,
                      .stepSeconds = endCode ? 600.0 : 0,
                      .volts = cell.fromVolts + 0.03});
        for (int minute = 0; minute <= cell.minutes; ++minute)
            file.add({.number = ++number,
                      .mode = 2,
                      .step = 2,
                      .endCode = minute == 0              ? 0
                                 : minute == cell.minutes ? 130
                                                          : 1,
                      .seconds = 600.0 + 60 * minute,
                      .stepSeconds = 60.0 * minute,
                      .volts = cell.fromVolts - cell.voltsPerMinute * minute,
                      .amps = 0.6,
                      .ampHours = 0.01 * minute,
                      .wattHours = 0.015 * minute});
        return putFile(active + name, file.bytes);
    }

    bool hasPreview = true; // one report is printed at once

    // "Print Custom Report" with these files, and the preview's "Print" into a PDF file. `edit` sees the
    // dialog before it is closed; without pages there is no PDF file.
    void print(const QString &report, const QStringList &files,
               std::function<void(QWidget &dialog)> edit = {})
    {
        if (!window)
            start();
        must(platform::removeFile(outputPath));
        printToFile();
        onceOpen("CustomReportDlg", [&](QWidget &dialog) {
            child<QComboBox>(dialog, "ReportComboBox").setCurrentText(report);
            const auto previous =
                widgets::setFileChooser([&](const widgets::FileRequest &) { return files; });
            click(dialog, "Button1");
            widgets::setFileChooser(previous);
            if (edit)
                edit(dialog);
            if (!child(dialog, "PrintBtn").isEnabled())
                return click(dialog, "CancelBtn");
            if (hasPreview)
                onceOpen("PreviewForm", [](QWidget &preview) {
                    onceOpen("PrintDialog",
                             [](QWidget &options) { static_cast<QDialog &>(options).accept(); });
                    click(preview, "btnPrint");
                    press(preview, Qt::Key_Escape);
                });
            click(dialog, "PrintBtn");
        });
        click(*window, "PrintCustomReport1");
    }
    Pdf printed(const QString &report, const QStringList &files,
                std::function<void(QWidget &dialog)> edit = {})
    {
        print(report, files, std::move(edit));
        return Pdf(outputPath);
    }

    // The text of all pages. Leaves their pictures under the test's name.
    std::string printedText(const QString &report, const QStringList &files,
                            std::function<void(QWidget &dialog)> edit = {})
    {
        const Pdf pdf = printed(report, files, std::move(edit));
        QString text;
        for (int page = 1; page <= pdf.pageCount(); ++page) {
            keepPicture(pdf.picture(page, 110), testing::UnitTest::GetInstance()->current_test_info()->name()
                                                    + QString::number(page));
            text += pdf.text(page);
        }
        return text.toStdString();
    }
};

} // namespace test
