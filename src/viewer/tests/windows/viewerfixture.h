#pragma once

#include "formats/tests/legacy/legacyfile.h"
#include "testing/windows/windows.h"
#include "viewer/windows/main/mainwindow.h"

#include <QTableView>

namespace test {

// The viewer of a small installation, with its user.
class Viewer : public testing::Test
{
protected:
    static inline const QString system = "C:\\Trevik\\System\\Lab1", active = system + "\\Active\\Cell7.012";

    Viewer() { putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n"); }

    // Charge, rest, discharge and rest, 25 records each, from record `first` on.
    static legacy::FileBuilder &cycle(legacy::FileBuilder &file, int first, int last)
    {
        for (int number = first; number <= last; ++number) {
            const int step = (number - 1) / 25 % 4, inStep = (number - 1) % 25;
            const double amps = step % 2 ? 0 : 1.5;
            file.add({.number = number,
                      .mode = std::array{1, 4, 2, 4}[step],
                      .step = step + 1,
                      .cycle = (number + 99) / 100,
                      .endCode = inStep == 0    ? 0
                                 : inStep == 24 ? 129
                                                : 1,
                      .seconds = number * 60.0,
                      .stepSeconds = inStep * 60.0,
                      .volts = 3.6 + inStep * (step == 0 ? 0.0241 : -0.0113),
                      .amps = amps,
                      .ampHours = amps * inStep / 60});
        }
        return file;
    }

    void start(const QString &path)
    {
        window.emplace();
        window->show();
        window->OpenFile(path);
        settle();
    }
    void startWithCycles(int records = 300) { start(putFile(active, cycle(file, 1, records).bytes)); }
    void settle()
    {
        ASSERT_TRUE(eventually([&] { return !window->isLoading(); }));
    }
    void choose(const QString &item)
    {
        click(*window, item);
        settle();
    }

    QTableView &grid() const { return child<QTableView>(*window, "VDataStringGrid"); }
    int rows() const { return grid().model()->rowCount(); }
    QString cell(int row, int column) const { return grid().model()->index(row, column).data().toString(); }
    QString selectedRecord() const { return cell(grid().currentIndex().row(), 0); }
    QString text(const QString &name) const { return child(*window, name).property("text").toString(); }

    Operator user;
    legacy::FileBuilder file;
    std::optional<viewer::TDataScope2Form> window;
};

} // namespace test
