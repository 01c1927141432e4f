#include "foundation/StaticEph.h"

#include "foundation/ProcessData.h"

namespace mostrane {
namespace {

constexpr double BdsTimeBehindGps = 14;
constexpr XYZPosition Pz90ToWgs84(-0.36, 0.08, 0.18); // the origin shift of PZ-90.02

BroadcastStore<KeplerNav>& StoreOf(SatelliteSystem system)
{
    ProcessData& data = ProcessData::Instance();
    switch (system) {
    case SystemBds:
        return data.bds;
    case SystemGalileo:
        return data.galileo;
    case SystemQzss:
        return data.qzss;
    default:
        return data.gps;
    }
}

std::optional<SatelliteState> GlonassInWgs84(const Epoch& time, int slot, bool precise,
                                             const Epoch& recordTime)
{
    auto state = precise ? PreciseEphemeris::SatPosClock(time, SatNo(SystemGlonass, slot))
                         : BrdcEphR::SatPosClock(time, slot, recordTime);
    if (state && precise)
        state->glonassChannel = GlonassChannel(slot);
    else if (state)
        state->position = state->position + Pz90ToWgs84;
    return state;
}

} // namespace

template <SatelliteSystem System>
void KeplerEphemeris<System>::AddRecord(const KeplerNav& record)
{
    StoreOf(System).Add(record);
}

template <SatelliteSystem System>
std::optional<SatelliteState> KeplerEphemeris<System>::SatPosClock(const Epoch& time, int prn,
                                                                   const Epoch& recordTime)
{
    const double behindGps = System == SystemBds ? BdsTimeBehindGps : 0;
    const auto record = StoreOf(System).Select(prn, recordTime.MinusSeconds(behindGps));
    return record ? KeplerState(System, *record, time.MinusSeconds(behindGps)) : std::nullopt;
}

template struct KeplerEphemeris<SystemGps>;
template struct KeplerEphemeris<SystemBds>;
template struct KeplerEphemeris<SystemGalileo>;
template struct KeplerEphemeris<SystemQzss>;

void BrdcEphR::AddRecord(const GLONav& record)
{
    ProcessData::Instance().glonass.Add(record);
}

std::optional<SatelliteState> BrdcEphR::SatPosClock(const Epoch& time, int slot,
                                                    const Epoch& recordTime)
{
    const auto record = ProcessData::Instance().glonass.Select(slot, recordTime);
    return record ? GlonassState(*record, time) : std::nullopt;
}

int BrdcEphR::StoredChannel(int slot)
{
    const auto record = ProcessData::Instance().glonass.First(slot);
    return record ? record->channel : 0;
}

void PreciseEphemeris::AddSample(int sat, const Epoch& time, const XYZPosition& position,
                                 double clock)
{
    ProcessData::Instance().precise.Add(sat, {time, position, clock});
}

std::optional<SatelliteState> PreciseEphemeris::SatPosClock(const Epoch& time, int sat)
{
    return ProcessData::Instance().precise.Interpolate(sat, time);
}

std::optional<SatelliteState> StaticEph::SatPosClock(const Epoch& time, int sat, bool precise,
                                                     const Epoch& recordTime)
{
    if (SatSys(sat) == SystemBds3)
        sat = SatNo(SystemBds, BdsPrn(sat));
    int number = 0;
    const SatelliteSystem system = SatSys(sat, &number);
    if (system == SystemGlonass)
        return GlonassInWgs84(time, number, precise, recordTime);
    if (precise)
        return PreciseEphemeris::SatPosClock(time, sat);
    switch (system) {
    case SystemGps:
        return BrdcEphG::SatPosClock(time, number, recordTime);
    case SystemBds:
        return BrdcEphC::SatPosClock(time, number, recordTime);
    case SystemGalileo:
        return BrdcEphE::SatPosClock(time, number, recordTime);
    case SystemQzss:
        return BrdcEphJ::SatPosClock(time, number, recordTime);
    default:
        return {};
    }
}

} // namespace mostrane
