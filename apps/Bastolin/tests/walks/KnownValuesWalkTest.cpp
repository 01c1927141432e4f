#include "Surveyor.h"

#include <QFile>
#include <QRegularExpression>

using namespace JqTest;

namespace {

/// Known values come in any order, some of them wrong at first.
class ControlDay : public Surveyor {
public:
    explicit ControlDay(unsigned day)
        : Surveyor(Site{.number = day,
                        .isLong = day % 8 == 3,
                        // Far along a road, one known height beside a bump has none to check it.
                        .hasBump = day % 7 == 2 && day % 8 != 3},
                   day % 5 != 4)
    {
        if (day % 4 == 1)
            ground.antennaSlips[Known[day / 4 % Known.size()]] = 0.1;
        importFieldFile();
        if (!hasReceiverPositions)
            importPlace("P2", Told::Roughly);
        adjust("gnssFreeAdjustment");
        addSteps();
    }

private:
    void addSteps()
    {
        const auto adjusting = [this](const char* name, int weight, const char* command) {
            step(name, weight, [this, command] {
                if (!adjust(command))
                    return;
                for (const auto& sentence : sentences())
                    EXPECT_TRUE(!isSettled || sentence.contains(Region)) << sentence.toStdString();
            });
        };
        adjusting("自由网", 3, "gnssFreeAdjustment");
        adjusting("带权约束", 2, "gnssWeightedAdjustment");
        adjusting("刚性约束（三维）", 4, "gnssSpatialRigidAdjustment");
        adjusting("刚性约束（二维）", 3, "gnssPlanarRigidAdjustment");
        step("计算并应用参数", 6, [this] {
            leftHeightsOut = false;
            const bool hasHeights = count(&Told::height) > 1;
            isSettled = fit() && isTrue() && !leftHeightsOut && (hasHeights || !hadHeights);
            hadHeights |= hasHeights;
        });
        step("保存，重开", 1, [this] { reopen(); });

        const auto telling = [this](const char* name, int weight, std::function<void()> work) {
            step(name, weight, [this, work] {
                isSettled = false;
                work();
            });
        };
        telling("添加到控制点，填 X Y H", 8, [this] { add(any(Known), true, true); });
        telling("添加到控制点，填 X Y", 2, [this] { add(any(Known), true, false); });
        telling("添加到控制点，填 H", 1, [this] { add(any(Known), false, true); });
        telling("添加到控制点", 1, [this] { add(any(Known), false, false); });
        telling("RTK 测得 B L h", 2, [this] { importPlace(any(Known), Told::Exactly); });
        telling("导入控制点表", 1, [this] { importList(2 + pick(3)); });
        telling("从控制点删除", 1, [this] { remove(); });
        telling("填错 X 或 H", 1, [this] { mistype(); });
        telling("改正 X、H", 2, [this] { correct(); });
        telling("改正天线高", 1, [this] {
            if (std::exchange(ground.antennaSlips, {}).empty())
                return;
            importFieldFile();
        });
        telling("次日观测", 1, [this] {
            ground.observeAnotherDay();
            importFieldFile();
        });
        telling("勾选全部高程", 1, [this] { tickHeights(); });
        telling("不用一个控制点", 1, [this] { tickOne(false); });
        telling("再用一个控制点", 1, [this] { tickOne(true); });
        telling("手工定权", 1, [this] {
            if (const auto point = std::ranges::find_if(told, hasPlane); point != told.end())
                weigh(point->first);
        });
        telling("导入昨天的成果", 1, [this] { importOwnResults(); });
    }

    bool agreesTo(const QString& question) override
    {
        const bool agrees = Surveyor::agreesTo(question);
        leftHeightsOut |= !agrees && question.contains("一并拟合");
        return agrees;
    }
    static bool hasPlane(const std::pair<const std::string, Told>& point)
    {
        return point.second.plane;
    }

    void remove()
    {
        if (told.empty())
            return;
        const auto name = std::next(told.begin(), long(pick(told.size())))->first;
        note(name.c_str());
        emit desk->context.requests.removeControlFromStation(name.c_str());
        told.erase(name);
    }
    void tickOne(bool on)
    {
        const auto other =
            std::ranges::find_if(told, [&](auto& point) { return point.second.ticked != on; });
        if (other == told.end())
            return;
        note(other->first.c_str());
        tick(other->first, on);
    }
    void mistype()
    {
        for (auto& [name, point] : told) {
            if (!point.plane || point.mistyped)
                continue;
            note(name.c_str());
            const bool isHeight = point.height && oneIn(3);
            point.mistyped = type(name, !isHeight, isHeight, any(std::array{0.3, 1., 10.}));
            return;
        }
    }
    void correct()
    {
        for (auto& [name, point] : told) {
            if (!std::exchange(point.mistyped, false))
                continue;
            note(name.c_str());
            type(name, true, point.height);
        }
    }
    void importOwnResults()
    {
        if (results.empty())
            return;
        takeFile(desk->folder.path("yesterday.csv"), true);
        for (const auto& [name, values] : std::exchange(results, {})) {
            auto& point = told[name];
            point.fromResults |= !point.plane || !point.height; // what was known stays
            point.plane = true;
            point.height |= values.height;
            point.place = std::max(point.place, values.place);
        }
        grownOld += 0.04;
    }

    // What must hold

    void check() override
    {
        if (!desk->selection.key().isEmpty()) // an open property area costs half of the time
            desk->selection.clear();
        checkTypedValues();
        checkStationFile();
    }

    /// They are the client's, and nobody else's to change.
    void checkTypedValues()
    {
        if (count(&Told::plane) == 0)
            return;
        desk->show(DuVazuVa::GnssPageId::Controls);
        const auto& table = desk->find<DuVazuVa::GnssDataTable>("gnssControlTable");
        for (int row = 0; row < table.rowCount(); ++row) {
            const auto name = table.cellText(row, 0).toStdString();
            const auto& point = told[name];
            const auto to = ground.listed(name);
            for (int axis = 0; axis < 3; ++axis)
                if ((axis < 2 ? point.plane : point.height) && !point.mistyped &&
                    !point.fromResults)
                    expectNear("控制点 " + name, table.cellText(row, 8 + axis).toDouble(), to[axis],
                               0.0011);
        }
    }

    void checkStationFile()
    {
        isExported = false;
        std::map<std::string, Told> values;
        for (const auto& station : stations())
            values[station.name] = checkStation(station);
        if (results.empty() && !values.empty() && values.begin()->second.plane &&
            doubts.isEmpty() && isTrue() && !ground.site.hasBump) {
            QFile::rename(desk->folder.path("stations.csv"), desk->folder.path("yesterday.csv"));
            results = values;
        }
    }
    /// All that the program has been told.
    bool isTrue() const
    {
        const bool isNational = !ground.isLocal();
        const bool knowsPlace = isPlaced() || (isNational && count(&Told::plane) > 0);
        return ground.antennaSlips.empty() &&
               std::ranges::none_of(told | std::views::values,
                                    [&](const Told& point) {
                                        return point.mistyped || point.halfTicked ||
                                               (point.place == Told::Roughly && knowsPlace);
                                    }) &&
               std::ranges::none_of(told, [this](const auto& point) {
                   return point.second.height && ground.isBump(point.first);
               });
    }

    /// Returns what is known by this line.
    Told checkStation(const Station& station)
    {
        const auto& [name, source, place, grid, hasClientHeight] = station;
        const bool isFree = source.find("自由网") != std::string::npos;
        const bool isFitted = desk->state.project().projection.forward.CX != 0;
        const bool isNational = !ground.isLocal();
        const Told known{
            .plane = isFitted || (isNational && !isFree && (isPlaced() || count(&Told::plane) > 0)),
            .height = hasClientHeight,
            .place = isPlaced() && !isFree ? Told::Exactly : Told::Nowhere};

        const auto at = ground.position(name), to = ground.onGrid(name);
        const double precision = known.place == Told::Exactly ? 0.06 : Receiver;
        expect(name, source + " B L", station.awayFrom(at), 0, precision);
        const auto withinOrBump = [&](double shown, double truth, double limit) {
            return std::abs(shown - truth) > limit && isBumpUnchecked() ? 0.4 : limit;
        };
        expect(name, source + " 大地高", place[2], at[2],
               source.starts_with("二维约束") ? withinOrBump(place[2], at[2], precision)
                                              : precision);
        if (std::ranges::any_of(told | std::views::values, [](const Told& point) {
                return point.mistyped && (point.ticked || point.halfTicked);
            }))
            return known;
        const double across = std::hypot(grid[0] - to[0], grid[1] - to[1]);
        const double far = ground.site.isLong ? 0.15 : 0.06; // from what is known
        if (isFitted)
            expect(name, source + " 按参数 X Y", across, 0, far);
        else if (known.plane)
            expect(name, source + " X Y", across, 0, far);
        if (known.height)
            expect(name, source + " 高程", grid[2], to[2],
                   ground.isBump(name) && !told[name].height ? 0.4
                                                             : withinOrBump(grid[2], to[2], 0.07));
        return known;
    }
    /// The height there is known, and the summary says that the others don't check it.
    bool isBumpUnchecked()
    {
        return ground.site.hasBump && told["P5"].height &&
               !statements().filter("高程恰好够用").isEmpty();
    }

    void expect(const std::string& name, const std::string& what, double shown, double truth,
                double precision, std::source_location place = std::source_location::current())
    {
        if (std::isnan(shown))
            return;
        if (!ground.antennaSlips.empty())
            precision += 0.15;
        precision += grownOld;
        if (std::abs(shown - truth) > precision && !isDoubted(name) &&
            !std::exchange(isExported, true))
            doubts += saidWithExport() + statements().filter(Region).join('\n');
        if (!isDoubted(name))
            expectNear(what + ' ' + name + " “" + doubts.toStdString() + "”", shown, truth,
                       precision, place);
    }
    QStringList sentences() const
    {
        return doubts.split(QRegularExpression("[。\n]"), Qt::SkipEmptyParts);
    }
    /// By its name, with its neighbours or with all others.
    bool isDoubted(const std::string& name) const
    {
        const QRegularExpression itself(QString(name.c_str()) + "(?!\\d)"), point("P\\d");
        return std::ranges::any_of(sentences(), [&](const QString& sentence) {
            return sentence.contains(itself) || !sentence.contains(point) ||
                   sentence.contains("计算并应用") || sentence.contains(Region);
        });
    }

    static constexpr char Region[] = "那一带";
    static constexpr double Receiver = 12;
    bool isSettled = false;      // the parameters were computed from what he has told
    bool leftHeightsOut = false; // of that
    bool hadHeights = false;     // for a fit, which stays when too few are left for another
    bool isExported = false;
    std::map<std::string, Told> results; // of yesterday, and how much of them was good
    double grownOld = 0;                 // what results lose when they become known values
};

/// Everything that he tells is right, and he goes one of the guide's ways.
class GoodJob : public Surveyor {
public:
    explicit GoodJob(unsigned day)
        : Surveyor(Site{.number = day, .precision = std::array{0.004, 0.008, 0.015}[day % 7 % 3]},
                   true)
    {
        step("控制网", [this, day] { work(day); });
    }

private:
    void work(unsigned day)
    {
        importFieldFile();
        const std::size_t points = 2 + day % 4;
        const bool isListed = day / 4 % 2, isMeasured = day / 8 % 3 == 1;
        if (isListed)
            importList(points);
        else if (isMeasured)
            importPlace("P5", Told::Exactly);
        tryAdjustment("gnssFreeAdjustment");
        if (!isListed)
            for (const auto& name : Known | std::views::take(points))
                add(name, true, true);
        const bool isFitted = (ground.isLocal() || day / 24 % 2) && fit();
        for (const char* command : {"gnssPlanarRigidAdjustment", "gnssSpatialRigidAdjustment",
                                    "gnssFreeAdjustment", "gnssPlanarRigidAdjustment"})
            tryAdjustment(command);
        const auto& planar =
            desk->controller.Result(JqDomain::Gnss::AdjustmentMode::TwoDimensional);
        EXPECT_EQ(planar.heightConstrained, isFitted && !isListed) << "by typed heights";
        adjust("gnssWeightedAdjustment"); // refused where few points don't tell how good they are
        EXPECT_EQ(doubts.toStdString(), "");
    }
    void tryAdjustment(const char* command)
    {
        EXPECT_TRUE(adjust(command)) << command;
        EXPECT_EQ(doubts.toStdString(), "") << command;
        for (const auto& station : stations())
            expectNear("纬度 " + station.name, station.awayFrom(ground.position(station.name)), 0,
                       12);
    }
    void check() override {}
};

TEST(KnownValuesWalk, GoodNetworksAreNotDoubted)
{
    TakeWalks<GoodJob>({.walks = 4, .steps = 1});
}

TEST(KnownValuesWalk, EveryShownValueIsTrueOrDoubted)
{
    TakeWalks<ControlDay>({.walks = 10, .steps = 12});
}

} // namespace
