#pragma once

// A board holds one procedure at a time. To call a subroutine, or to return from one, the PC ends the
// channel's run and starts the other procedure in a new section of the same data file. When that procedure's
// file is missing the channel stays suspended until the operator resumes it.
namespace engine::link {

// Calls what the channel's current step names: a procedure, or a waveform that is run as one.
void callSubroutine(int channel);
void returnFromSubroutine(int channel);

} // namespace engine::link
