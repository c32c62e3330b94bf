#include "engine/customer/pelmar/verdict.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/disksync.h"
#include "engine/link/vocabulary.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"

#include <QDateTime>

namespace engine::customer {
namespace {

using platform::formatMask;

struct NamedCriterion {
    const PelmarCriterion &criterion;
    QString failCode, heading;
    QStringView mask;

    QString reading() const { return formatMask(mask, criterion.Reading); }
};

std::array<NamedCriterion, 4> namedCriteria(const TPelmarData &data)
{
    return {{{data.SMB, "SMBUS", QString("Step %1").arg(data.SMB.Step + 1), u"0.0"},
             {data.DCIR, "DC RESISTANCE", "DC IR/Ohms: ", u"0.000"},
             {data.Capacity, "CAPACITY", "Capacity: ", u"0.0"},
             {data.Voltage, "VOLTAGE", "Voltage: ", u"0.0"}}};
}

// The fail code and its parameter.
std::optional<std::pair<QString, QString>> reasonToFail(const TPelmarData &data)
{
    for (const NamedCriterion &named : namedCriteria(data)) {
        if (named.criterion.hasFailed())
            return {{named.failCode, named.reading()}};
    }
    if (data.PassStep.Passed || data.PassStep.Step == noStep)
        return std::nullopt;
    if (data.NotPassed.Calculated)
        return {{link::ChannelEndTypeText(data.NotPassed.RF2),
                 formatMask(u"0.000", data.NotPassed.Voltage) + " V"}};
    return {{"TEST ENDED EARLY", QString::number(data.PassStep.FailStep + 1)}};
}

QStringList resultLines(const QString &serial, const TPelmarData &data)
{
    const QDateTime now = QDateTime::currentDateTime();
    const PelmarVerdict &verdict = data.FinalEndStep;
    QStringList lines{"Serial Number\t" + serial, "Date\t" + platform::dateText(now.date()),
                      "Time\t" + platform::timeText(now.time()), verdict.Passed ? "PASSED" : "FAIL"};
    for (const NamedCriterion &named : namedCriteria(data)) {
        if (named.criterion.Calculated)
            lines << named.heading + u'\t' + named.reading();
    }
    if (!verdict.Passed) {
        lines << QString("Fail Step \t%1").arg(data.PassStep.FailStep + 1)
              << "Fail Code \t" + verdict.FailCode << "Fail Code Parameter \t" + verdict.FailCodeValueS;
    }
    return lines;
}

} // namespace

void giveVerdict(TPelmarData &data)
{
    data.PassStep.FailStep = data.LastStep;
    const auto reason = reasonToFail(data);
    PelmarVerdict &verdict = data.FinalEndStep;
    verdict.Calculated = true;
    verdict.Passed = !reason;
    if (reason)
        std::tie(verdict.FailCode, verdict.FailCodeValueS) = *reason;
}

QString pelmarResultFolder()
{
    return base::systemFile(u"Archive\\PelmarData");
}

// It appears in its folder whole. The boards are being polled, so the disk is not waited for.
Result<void> MakePelmarFile(int channel, const TPelmarData &data)
{
    const QString name = base::ActiveDataFileMask(channel);
    if (name.isEmpty())
        return {};
    const QString draft = base::systemFile(name);
    const QString path = pelmarResultFolder() + "\\" + name;
    return platform::replaceFileUnsynced(draft,
                                         platform::encodeLines(resultLines(platform::baseNameOf(name), data)))
        .and_then([] { return platform::makeFolders(pelmarResultFolder()); })
        .and_then([&] { return platform::removeFile(path); })
        .and_then([&] { return platform::moveFile(draft, path); })
        .and_then([&] { return platform::File::open(path, platform::File::Mode::Read); })
        .map([](platform::File file) { base::syncLater(std::make_shared<platform::File>(std::move(file))); });
}

} // namespace engine::customer
