#pragma once

#include <QString>

#include <string>

namespace JqIO::Gnss {

/// The full path of one of RTKLIB's programs, such as "rnx2rtkp" or "convbin". Throws the user's
/// message, which names the package, when the machine lacks it.
QString RtklibProgram(const QString& name);

/// What the user must know before asking for a trajectory; empty when RTKLIB is installed.
std::string RtklibProblem();

} // namespace JqIO::Gnss
