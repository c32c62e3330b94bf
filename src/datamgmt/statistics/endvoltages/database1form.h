#pragma once

#include "datamgmt/statistics/endvoltages/databasefile.h"
#include "datamgmt/statistics/endvoltages/endvoltagesettings.h"
#include "datamgmt/statistics/frame/statisticswindow.h"

namespace datamgmt {

// "Database type 1": the end voltages of indexed data files. Its header gathers what all files say.
class TDatabase1Form : public StatisticsWindow
{
public:
    explicit TDatabase1Form(Shell &shell);

protected:
    Calculation newCalculation() override;
    void writeSettings(SectionWriter &writer) const override;
    bool readSetting(const QString &key, const QString &value) override;
    OptionsPart *newOptionsPart() override;
    Result<platform::DateTime> checkFile(const QString &path) override;
    void showProcedures(const QString &path) override;

private:
    EndVoltageSettings DataSettings;
    // Belongs to the thread while a calculation runs.
    std::shared_ptr<KeptFiles<DatabaseFileReader>> m_readers =
        std::make_shared<KeptFiles<DatabaseFileReader>>();
};

} // namespace datamgmt
