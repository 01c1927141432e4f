#pragma once

#include "rinex/Signals.h"

#include <map>
#include <string>
#include <vector>

namespace Gorvath {

/// Where the values of one signal stand in a satellite's record, counted in fields; -1 for none.
struct SignalFields {
    std::uint8_t code = 0;
    int range = -1;
    int phase = -1;
    double rangeDivisor = 1;
    double phaseDivisor = 1;
    /// RINEX 2 has two ranges for one phase. The second, and its code, serve when the first is
    /// blank.
    int spareRange = -1;
    std::uint8_t spareCode = 0;
};

/// The lists of observation types in the header of a RINEX 2 or 3 file.
class ObservationTypes {
public:
    explicit ObservationTypes(double version) : m_version(version) {}

    /// Takes any header line. A list that begins anew replaces the earlier one.
    void Apply(std::string_view line);

    /// Only the signals that the solver can use.
    const std::vector<SignalFields>& Of(int system) const { return m_fields[system]; }
    /// RINEX 2 has one list for all systems.
    int Version2FieldCount() const { return int(m_types[0].size()); }

private:
    void AddVersion2Types(std::string_view line);
    void AddVersion3Types(std::string_view line);
    void AddScaleFactor(std::string_view line);
    int FieldOf(int system, const std::string& type) const;
    double DivisorOf(int system, const std::string& type) const;
    std::vector<SignalFields> Version2Fields(int system) const;
    std::vector<SignalFields> Version3Fields(int system) const;

    template <class Value>
    using PerSystem = std::array<Value, Systems.size()>;

    double m_version;
    PerSystem<std::vector<std::string>> m_types;
    PerSystem<std::map<std::string, double>> m_divisors; // by type; the empty type stands for all
    PerSystem<std::vector<SignalFields>> m_fields;
    int m_listSystem = -1; // of the list that a continuation line goes on with
    double m_listDivisor = 1;
};

} // namespace Gorvath
