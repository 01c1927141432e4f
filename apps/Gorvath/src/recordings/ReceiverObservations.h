#pragma once

#include "gnss/observations/RawFrames.h"
#include "rinex/ObservationEpoch.h"

#include <map>

namespace Gorvath {

/// Turns the observation messages of a GNS or HCN file into epochs, in the file's order. Values
/// that the receiver doesn't vouch for are left out, and so are signals that the solver can't use.
class ReceiverObservations {
public:
    /// The name that the file's import gives a signal; empty for one that it leaves out.
    using NameOf = std::string_view (*)(const JqIO::Gnss::TrackedSignal&);

    /// `glonassChannels`, by slot, serve the compressed messages, which cut the phase short.
    ReceiverObservations(NameOf nameOf, std::map<int, int> glonassChannels)
        : m_nameOf(nameOf), m_glonassChannels(std::move(glonassChannels))
    {
    }

    /// False for another message, and for one without usable values.
    bool Decode(const JqIO::Gnss::RawFrame& frame, ObservationEpoch& epoch);

private:
    struct Record;

    static Record ReadRecord(const JqIO::Gnss::RawFrame& frame, std::string_view bytes);
    double WholePhase(const Record& record, const Measurement& measurement) const;

    NameOf m_nameOf;
    std::map<int, int> m_glonassChannels;
    std::map<std::pair<Satellite, std::uint8_t>, double> m_lastPhases; // their times
};

/// The satellite behind the number in a receiver's message. `system` is an index into Systems.
std::optional<Satellite> ReceiverSatellite(int system, int number);

} // namespace Gorvath
