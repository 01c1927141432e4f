#include "recordings/ReceiverObservations.h"

#include <algorithm>
#include <cmath>

namespace Gorvath {

using namespace JqIO::Gnss;

/// One signal of one satellite, as any of the messages has it.
struct ReceiverObservations::Record {
    int satellite = 0;
    std::uint32_t status = 0;
    double range = 0;
    double phase = 0;       // grows with the distance
    double lockSeconds = 0; // how long the phase has run on
    bool phaseIsCut = false;
};

namespace {

constexpr double PhaseCycle = 8388608; // of the compressed messages

bool IsTimeUnknown(const RawFrame& frame)
{
    return std::uint8_t(frame.header[frame.oem ? 13 : 9]) == (frame.oem ? 20 : 201);
}

} // namespace

std::optional<Satellite> ReceiverSatellite(int system, int number)
{
    struct Numbering {
        int base;  // what the receiver adds
        int above; // but only to numbers above this
        int last;
    };
    constexpr Numbering Numberings[Systems.size()] = {
        {0, 0, 32}, {37, 0, 24}, {160, 160, 63}, {70, 70, 36}, {192, 192, 10}};
    const auto& [base, above, last] = Numberings[system];
    const int prn = number > above ? number - base : number;
    if (prn < 1 || prn > last)
        return std::nullopt;
    return Satellite{std::uint8_t(system), std::uint8_t(prn)};
}

ReceiverObservations::Record ReceiverObservations::ReadRecord(const RawFrame& frame,
                                                              std::string_view bytes)
{
    if (frame.messageId == OemCompressedObservationId)
        return {.satellite = LittleEndianAt<std::uint8_t>(bytes, 17),
                .status = LittleEndianAt<std::uint32_t>(bytes, 0),
                .range = double(LittleEndianAt<std::uint64_t>(bytes, 7) >> 4 & 0xFFFFFFFFF) / 128,
                .phase = -LittleEndianAt<std::int32_t>(bytes, 12) / 256.0,
                .lockSeconds = (LittleEndianAt<std::uint32_t>(bytes, 18) & 0x1FFFFF) / 32.0,
                .phaseIsCut = true};
    if (frame.oem)
        return {.satellite = LittleEndianAt<std::uint16_t>(bytes, 0),
                .status = LittleEndianAt<std::uint32_t>(bytes, 40),
                .range = LittleEndianAt<double>(bytes, 4),
                .phase = -LittleEndianAt<double>(bytes, 16),
                .lockSeconds = LittleEndianAt<float>(bytes, 36)};
    return {.satellite = LittleEndianAt<std::uint16_t>(bytes, 2),
            .status = LittleEndianAt<std::uint32_t>(bytes, 36),
            .range = LittleEndianAt<double>(bytes, 4),
            .phase = -LittleEndianAt<double>(bytes, 12),
            .lockSeconds = LittleEndianAt<float>(bytes, 32)};
}

/// The missing multiple is the one that brings the phase closest to the range.
double ReceiverObservations::WholePhase(const Record& record, const Measurement& measurement) const
{
    const Satellite satellite = measurement.satellite;
    const auto channel = Systems[satellite.system].letter == 'R'
                             ? m_glonassChannels.find(satellite.prn)
                             : m_glonassChannels.end();
    const double megahertz = Megahertz(satellite.system, SignalOf(measurement.code).band,
                                       channel == m_glonassChannels.end() ? 0 : channel->second);
    const double expected = measurement.range * megahertz / 299.792458;
    return measurement.range == 0
               ? 0
               : record.phase + std::round((expected - record.phase) / PhaseCycle) * PhaseCycle;
}

bool ReceiverObservations::Decode(const RawFrame& frame, ObservationEpoch& epoch)
{
    const ObservationLayout* layout = ObservationLayoutOf(frame);
    const auto count = layout ? layout->RecordCount(frame.payload) : std::nullopt;
    if (!count || IsTimeUnknown(frame))
        return false;
    const double whole = std::floor(frame.timeGps);
    epoch.time = {std::int64_t(whole), std::round((frame.timeGps - whole) * 1000) / 1000};
    epoch.measurements.clear();
    for (std::size_t i = 0; i < *count; ++i) {
        const Record record = ReadRecord(frame, layout->Record(frame.payload, i));
        const auto signal = TrackedSignal::Of(record.status, frame.oem);
        const std::string_view name = RinexSignalName(signal);
        if (name.empty() || m_nameOf(signal).empty())
            continue;
        const auto satellite = ReceiverSatellite(SystemOfLetter(name[0]), record.satellite);
        const std::uint8_t code = SignalCode(name[0], name.substr(1));
        if (!satellite || code == 0)
            continue;

        constexpr std::uint32_t PhaseLocked = 1 << 10, HalfCyclesKnown = 1 << 11,
                                CodeLocked = 1 << 12;
        const std::uint32_t phaseNeeds = frame.oem ? PhaseLocked | HalfCyclesKnown : PhaseLocked;
        Measurement measurement{*satellite, code};
        if (record.status & CodeLocked && std::isfinite(record.range))
            measurement.range = record.range;
        if ((record.status & phaseNeeds) == phaseNeeds && std::isfinite(record.phase))
            measurement.phase = record.phaseIsCut ? WholePhase(record, measurement) : record.phase;
        if (measurement.phase != 0) {
            constexpr double ClockSlack = 0.001;
            double& last = m_lastPhases[{*satellite, code}];
            measurement.mayHaveSlipped = !(record.lockSeconds + ClockSlack >= frame.timeGps - last);
            last = frame.timeGps;
        }
        if (measurement.range != 0 || measurement.phase != 0)
            epoch.measurements.push_back(measurement);
    }
    // Some receivers list all satellites once for each signal.
    std::ranges::stable_sort(epoch.measurements, {}, &Measurement::satellite);
    return !epoch.measurements.empty();
}

} // namespace Gorvath
