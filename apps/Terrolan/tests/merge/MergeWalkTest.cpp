#include "LasReader.h"
#include "ModalAnswers.h"
#include "Walk.h"
#include "WorkbenchTest.h"
#include "merge/MadeUpFlight.h"
#include "planar/PlanarPictures.h"
#include "profile/PointCloudProfilePanel.h"
#include "workbench/Controllers.h"

#include <QDoubleSpinBox>

using namespace JqTest;
using namespace Terrolan;
using JqAlgorithm::EastNorth;

namespace {

constexpr double Spacing = 1.4; // leaves no cell of 2 m empty, however it is turned
constexpr double Week = 604800;
/// So near to the edge of a cloud, whether two overlap depends on the width of the merge's cells.
constexpr double Margin = 8;
constexpr int Deleted = 12;

struct Flight {
    QString name;
    double north; // of its first line
    Las::PointBlock points;
};

/// What a point has beside its place, its time and its class, whatever the format.
auto ValuesOf(const Las::PointBlock& points, std::size_t i)
{
    const std::uint8_t* record = points.Record(i);
    const bool extended = points.Layout().format.IsExtended();
    const int flags = extended ? record[15] & 7 : record[15] >> 5;
    const int scan = record[extended ? 15 : 14] >> 6;
    return std::tuple(points.Intensity(i), points.ReturnNumber(i), points.NumberOfReturns(i),
                      points.PointSourceId(i), points.Color(i), record[17], flags, scan);
}

bool Holds(const std::vector<JqDomain::CoordinatePoint>& ring, EastNorth place)
{
    bool inside = false;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const auto &a = ring[i], &b = ring[(i + 1) % ring.size()];
        if ((a.y > place.north) != (b.y > place.north) &&
            place.east < a.x + (place.north - a.y) / (b.y - a.y) * (b.x - a.x))
            inside = !inside;
    }
    return inside;
}

/// Flights come, go and are processed anew; they are recognised, their boundaries dragged, and
/// merged. The review file must hold every point of every flight, at its place and with its values,
/// and of the ground that two flights have seen, each place from the one whose boundary it is in.
class MergeDay : public WorkbenchTest, public Walk {
public:
    explicit MergeDay(unsigned day)
        : Walk(&answers), coloured(day % 2),
          adjustedTimes(day % 3 == 0), frame{.rotation = 0.7 * (day % 5)}
    {
        SetUp();
        write(all[0]);
        write(all[1]);
        recognise();
        step("重新处理一个架次", 2, [this] { write(all[pick(2 + hasThird)]); });
        step("加飞或拿走一个架次", [this] { changeThird(); });
        step("识别", 2, [this] { recognise(); });
        step("拖动分界", 6, [this] { drag(); });
        step("合并", 4, [this] { merge(); });
        step("剖面", 3, [this] { cutProfile(); });
    }
    ~MergeDay() override
    {
        window.reset();
        TearDown();
    }

private:
    void TestBody() override {}

    // Flights

    EastNorth local(EastNorth place) const
    {
        const EastNorth east = EastNorth::Towards(frame.rotation), from = place - frame.origin;
        return {from.Along(east), from.Across(east)};
    }

    /// With any values in every field, and a format, scale and offset of its own.
    void write(Flight& flight)
    {
        note(flight.name);
        MadeUpFlight track = frame;
        track.corners = MadeUpFlight::Lawnmower({0, flight.north}, 200, 3);
        track.startTime = 1000 + 10 * flight.north;
        track.WriteSbet(flights.utf8Path(flight.name + "_sbet.out"));
        // Only then do the clouds' times differ in kind.
        const bool adjusted = adjustedTimes && oneIn(2);
        const double start = track.startTime + (adjusted ? 2300 * Week - 1e9 : 0);

        const int formats[][2] = {{1, 6}, {3, 7}};
        const double scale = any(std::array{0.001, 0.0005, 0.01});
        Las::Header header{.layout{.format = {formats[coloured][pick(2)]},
                                   .scale = {scale, scale, scale},
                                   .offset = {frame.origin.east + 0.0004, frame.origin.north, -7}},
                           .compressed = flight.name.startsWith('b')};
        Las::SetSpatialReference(header, Las::SpatialReference::FromEpsg(frame.epsg));
        if (adjusted)
            header.globalEncoding |= Las::Header::AdjustedGpsTimeBit;

        constexpr int Columns = 85, Rows = 242;
        flight.points.Reset(header.layout, Columns * Rows);
        std::mt19937 random(unsigned(pick(1000)));
        std::ranges::generate(flight.points.RawBytes(), std::ref(random));
        for (int i = 0; i < Columns * Rows; ++i) {
            const EastNorth at = frame.ToMap(
                {1 + Spacing * (i % Columns), flight.north - 69 + Spacing * (i / Columns)});
            flight.points.SetPosition(i, {at.east, at.north, double(random() % 50000) / 1000});
            flight.points.SetScanAngleDegrees(i, int(random() % 60) - 30);
            flight.points.SetGpsTime(i, start + track.Duration() * i / (Columns * Rows));
        }
        Las::Writer writer(pathOf(flight).toStdString(), header);
        writer.Write(flight.points);
        writer.Close();
    }
    QString pathOf(const Flight& flight) const
    {
        return flights.path(flight.name + (flight.name.startsWith('b') ? ".laz" : ".las"));
    }

    void changeThird()
    {
        if (!hasThird) {
            write(all[2]);
        } else {
            QFile::remove(pathOf(all[2]));
            QFile::remove(flights.path(all[2].name + "_sbet.out"));
        }
        hasThird = !hasThird;
        while (recognised.size() != std::size_t(2 + hasThird))
            recognise(); // he may say no first
    }

    // What the user does

    MergeController& merging() const { return window->controllers().merge; }
    OsgPlanarWidget& view() const { return context().views.view<OsgPlanarWidget>(); }
    void finish() const
    {
        ASSERT_TRUE(waitUntil([&] { return !merging().isBusy(); }));
    }

    void recognise()
    {
        answers.choose(flights.path());
        if (!goesOn(corrected, [this] { run(Command::ChooseMergeDirectory); }))
            return;
        finish();
        ASSERT_TRUE(showsText(merging().panel(), "分界多边形已生成，可在二维视图中编辑。"));
        corrected = false;
        recognised.assign(all, all + 2 + hasThird);
        polygons = merging().polygons();
        ASSERT_EQ(polygons.size(), recognised.size());
    }

    QPointF pixelOf(const JqDomain::CoordinatePoint& place) const
    {
        return PixelOf(view(), place.x, place.y);
    }
    bool isAlone(QPointF pixel, const JqDomain::CoordinatePoint& corner) const
    {
        for (const auto& polygon : polygons)
            for (const auto& other : polygon.ring)
                if (other != corner && QLineF(pixel, pixelOf(other)).length() < 15)
                    return false;
        return true;
    }

    /// Where a seam ends or bends, if such a corner can be hit, since there two boundaries change.
    void drag()
    {
        for (int tries = 0; tries < 100; ++tries) {
            const auto& ring = polygons[pick(polygons.size())].ring;
            const JqDomain::CoordinatePoint corner = ring[pick(ring.size())];
            const auto owners = std::ranges::count_if(polygons, [&](const auto& polygon) {
                return std::ranges::count(polygon.ring, corner) > 0;
            });
            const QPointF from = pixelOf(corner);
            const QPointF to = from + QPointF(int(pick(61)) - 30, int(pick(61)) - 30);
            if ((owners > 1 || tries > 50) && isAlone(from, corner) && isAlone(to, corner))
                return drag(corner, from, to);
        }
    }

    void drag(const JqDomain::CoordinatePoint& corner, QPointF from, QPointF to)
    {
        click(ViewKind::Planar, from); // selects
        mouse(ViewKind::Planar, QEvent::MouseButtonPress, from, Qt::LeftButton);
        mouse(ViewKind::Planar, QEvent::MouseMove, to, Qt::LeftButton);
        mouse(ViewKind::Planar, QEvent::MouseButtonRelease, to, Qt::LeftButton);
        const auto place = view().screenToMap(to);
        ASSERT_TRUE(place);
        note(QString("(%1, %2)").arg(place->x(), 0, 'f', 1).arg(place->y(), 0, 'f', 1));
        const JqDomain::CoordinatePoint moved{place->x(), place->y()};
        for (auto& polygon : polygons)
            std::ranges::replace(polygon.ring, corner, moved);
        corrected = corrected || moved != corner;
    }

    void merge()
    {
        const QString name = QString("复核%1.%2").arg(++merges).arg(oneIn(2) ? "las" : "laz");
        merging().panel().setOutputPath(name);
        run(Command::ExecuteMerge);
        finish();
        ASSERT_TRUE(showsText(merging().panel(), "合并完成。")) << log();
        corrected = false;
        Las::PointBlock merged;
        Las::Reader(flights.utf8Path(name)).Read(merged, 1 << 20);
        checkMerged(merged);
    }

    // The checks

    /// Nothing where it depends on more than the boundaries.
    std::optional<std::size_t> ownerOf(std::size_t source, EastNorth place) const
    {
        const EastNorth at = local(place);
        std::vector<std::size_t> candidates{source};
        for (std::size_t other = 0; other < recognised.size(); ++other) {
            const double fromMiddle = std::abs(at.north - recognised[other].north - 100);
            if (other == source || fromMiddle > 169 + Margin)
                continue;
            if (fromMiddle > 169 - Margin || std::abs(at.east - 60) > 59 - Margin)
                return {};
            candidates.push_back(other);
        }
        if (candidates.size() == 1)
            return source;
        std::erase_if(candidates,
                      [&](std::size_t each) { return !Holds(polygons[each].ring, place); });
        return candidates.size() == 1 ? std::optional(candidates[0]) : std::nullopt;
    }

    void checkMerged(const Las::PointBlock& merged)
    {
        std::size_t next = 0;
        bool allAdjusted = true;
        for (std::size_t source = 0; source < recognised.size(); ++source)
            allAdjusted = allAdjusted && all[source].points.GpsTime(0) > 2 * Week;
        std::set<int> classes[3];
        std::size_t wrongOwners = 0, checked = 0;
        for (std::size_t source = 0; source < recognised.size(); ++source) {
            const Las::PointBlock& points = all[source].points;
            ASSERT_LE(next + points.Size(), merged.Size());
            for (std::size_t i = 0; i < points.Size(); ++i, ++next) {
                for (const int axis : {0, 1, 2})
                    ASSERT_NEAR(merged.Position(next)[axis], points.Position(i)[axis],
                                merged.Layout().scale[axis] / 2 + 1e-8);
                const double time = points.GpsTime(i);
                ASSERT_NEAR(merged.GpsTime(next),
                            allAdjusted || time < 2 * Week ? time : std::fmod(time + 1e9, Week),
                            1e-6);
                ASSERT_NEAR(merged.ScanAngleDegrees(next), points.ScanAngleDegrees(i), 0.01);
                ASSERT_EQ(ValuesOf(merged, next), ValuesOf(points, i))
                    << all[source].name.toStdString() << ' ' << i;
                const int shownClass = merged.Classification(next);
                if (shownClass != Deleted)
                    classes[source].insert(shownClass);
                if (const auto owner = ownerOf(source, {points.X(i), points.Y(i)})) {
                    ++checked;
                    wrongOwners += (*owner == source) != (shownClass != Deleted);
                }
            }
        }
        EXPECT_EQ(next, merged.Size());
        expectNear("points with a wrong owner", double(wrongOwners), 0, 0);
        EXPECT_GT(checked, merged.Size() / 2);
        for (std::size_t source = 0; source < recognised.size(); ++source) {
            EXPECT_EQ(classes[source].size(), 1u);
            EXPECT_TRUE(source == 0 || classes[source] != classes[source - 1]);
        }
    }

    /// Across the seams, through the flights as they were recognised.
    void cutProfile()
    {
        const EastNorth from = frame.ToMap({double(10 + pick(180)) + 0.3, -40.7}),
                        to = frame.ToMap({double(10 + pick(180)) + 0.3, 400.9});
        auto& profile = window->controllers().profile;
        run(Command::PointCloudProfile);
        profile.panel().widthBox().setValue(5);
        profile.acceptProfilePoint({from.east, from.north, 0});
        profile.acceptProfilePoint({to.east, to.north, 0});
        ASSERT_TRUE(waitUntil([&] { return !profile.isExtracting(); }));

        using Cut = std::vector<std::pair<double, double>>; // distance and height
        Cut truth, shown;
        const EastNorth along = (to - from).Unit();
        for (const Flight& flight : recognised) {
            for (std::size_t i = 0; i < flight.points.Size(); ++i) {
                const EastNorth at = EastNorth{flight.points.X(i), flight.points.Y(i)} - from;
                if (std::abs(at.Across(along)) <= 2.5 && at.Along(along) >= 0 &&
                    at.Along(along) <= to.DistanceTo(from))
                    truth.emplace_back(at.Along(along), flight.points.Z(i));
            }
        }
        const auto& points = profile.panel().chart().points();
        for (int i = 0; i < points.count(); ++i)
            shown.emplace_back(points.at(i).distance, points.at(i).z);
        std::ranges::sort(truth);
        std::ranges::sort(shown);
        expectNear("points in the profile", double(shown.size()), double(truth.size()), 0);
        for (std::size_t i = 0; i < std::min(shown.size(), truth.size()); ++i) {
            ASSERT_NEAR(shown[i].first, truth[i].first, 1e-5);
            ASSERT_NEAR(shown[i].second, truth[i].second, 1e-5);
        }
        press(profile.panel(), "关闭");
    }

    void check() override
    {
        const auto& shown = merging().polygons();
        ASSERT_EQ(shown.size(), polygons.size());
        for (std::size_t i = 0; i < shown.size(); ++i) {
            ASSERT_EQ(shown[i].ring.size(), polygons[i].ring.size());
            for (std::size_t k = 0; k < shown[i].ring.size(); ++k) {
                expectNear("corner X", shown[i].ring[k].x, polygons[i].ring[k].x, 0.001);
                expectNear("corner Y", shown[i].ring[k].y, polygons[i].ring[k].y, 0.001);
            }
        }
    }

    ModalAnswers answers;
    TempFolder flights;
    const bool coloured, adjustedTimes;
    const MadeUpFlight frame;
    Flight all[3] = {{"a_20240501090000", 0}, {"b_20240501100000", 300}, {"c_20240501110000", 600}};
    bool hasThird = false;
    std::vector<Flight> recognised;
    MergeBoundaryEditor::Polygons polygons;
    int merges = 0;
    bool corrected = false;
};

TEST(MergeWalk, EveryPointIsThereAndEachPlaceHasOneOwner)
{
    TakeWalks<MergeDay>({.walks = 4, .steps = 15});
}

} // namespace
