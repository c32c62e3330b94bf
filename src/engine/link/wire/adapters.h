#pragma once

#include <QString>

// The network adapters that can carry raw frames. GetDriverNames and GetAdapterDescVB are exports.
namespace engine::link {

// The adapters' names, each followed by a comma.
QString ListCaptureAdapters();

// The details follow behind tabs: connection name, address, mask and the mask again; "-", "-" and a blank for
// an adapter without a fixed address. "No description" for one that isn't there.
QString GetAdapterDescription(const QString &name, bool withDetails);

} // namespace engine::link
