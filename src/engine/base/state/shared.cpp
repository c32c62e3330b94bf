#include "engine/base/state/shared.h"

#include "engine/api/base.h"

namespace engine::base {
namespace {

constinit UnitOf<Shared> state;

} // namespace

Unit &sharedUnit()
{
    return state;
}

Shared &shared()
{
    return *state;
}

bool isBound()
{
    return state.isLoaded() && state->settings;
}

QString systemFile(QStringView name)
{
    return state->paths.SysPath + u'\\' + name.toString();
}

platform::DateTime minimumFirmwareDate(QStringView imageName)
{
    const std::pair<QStringView, QDate> images[] = {
        {u"v5_cntl1.bin", {2025, 9, 8}},         {u"v5_cntl8.bin", {2024, 8, 31}},
        {u"v5_cntl8_nice32.bin", {2022, 4, 26}}, {u"v5_cn256.bin", {2015, 9, 12}},
        {u"v5_ctl32.bin", {2018, 2, 19}},        {u"v5_R950m.bin", {2013, 5, 21}},
        {u"v5_ai.bin", {2016, 9, 20}},           {u"v5_smb.bin", {2015, 9, 12}},
        {u"v5_servr.bin", {2016, 8, 16}},
    };
    for (const auto &[name, date] : images) {
        if (imageName.compare(name, Qt::CaseInsensitive) == 0)
            return platform::encodeDateTime(date);
    }
    return 0;
}

extern "C" double TvkTest32ExeDT_DLL()
{
    return 46015.4354398;
}

extern "C" double TvkTest32DLLDT_DLL()
{
    return 46049.63952;
}

} // namespace engine::base
