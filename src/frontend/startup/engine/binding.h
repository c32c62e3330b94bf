#pragma once

namespace frontend {

enum class NetworkOutcome { Failed, Open, OpenWithTwoDrivers };

// Lets the operator choose another adapter, once, if the configured one won't open.
NetworkOutcome openNetworkAdapter();

// Hands the settings, the arrays and the shared variables of state() to the engine, for good.
void bindEngine();

} // namespace frontend
