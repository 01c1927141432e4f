#include "ModalAnswers.h"
#include "Walk.h"
#include "WorkbenchTest.h"
#include "flightlayers/FlightLayerAdjustmentWorkbench.h"
#include "flightlayers/MadeUpSortie.h"

#include <QRegularExpression>

using namespace JqTest;
using namespace Terrolan;

namespace {

/// Two sorties, whose strips lie too high or too low by what the walk knows, are processed anew,
/// loaded and analysed. The table must hold what lies between neighbouring strips, and the report
/// what would bring them together.
class FlightLayerDay : public WorkbenchTest, public Walk {
public:
    explicit FlightLayerDay(unsigned) : Walk(&answers)
    {
        SetUp();
        for (Sortie& sortie : sorties)
            write(sortie);
        run(Command::FlightStripAdjustment);
        dialog = context().window.findChild<FlightLayerAdjustmentWorkbench*>();
        load();
        step("重新处理一个架次", [this] { write(sorties[pick(2)]); });
        step("重新处理一个架次后分析", 4, [this] {
            const auto index = pick(2);
            write(sorties[index]);
            load();
            choose(index);
            analyse();
        });
        step("选择目录", 2, [this] { load(); });
        step("选择架次", 2, [this] { choose(pick(2)); });
        step("开始分析", 2, [this] { analyse(); });
        step("关闭后重新打开", [this] {
            dialog->close();
            run(Command::FlightStripAdjustment);
            load();
        });
    }
    ~FlightLayerDay() override { TearDown(); }

private:
    using Offsets = std::array<double, 4>;
    struct Sortie {
        QString folder;
        double startTime;
        Offsets onDisk{}, loaded{};
    };

    void TestBody() override {}

    void write(Sortie& sortie)
    {
        note(sortie.folder);
        for (std::size_t i = 1; i < 4; ++i)
            sortie.onDisk[i] = sortie.onDisk[i - 1] + any(std::array{-0.4, -0.25, 0.05, 0.3, 0.45});
        const QString folder = project.path(sortie.folder);
        MadeUpSortie{.offsets = sortie.onDisk, .startTime = sortie.startTime}.WriteTo(
            folder.toStdString());
        QFile cloud(folder + "/cloud/a.las"); // not within the same second as the last one
        ASSERT_TRUE(cloud.open(QIODevice::ReadWrite) &&
                    cloud.setFileTime(QDateTime::currentDateTime().addSecs(60 * ++writes),
                                      QFileDevice::FileModificationTime));
        isOutdated = true;
    }

    void finish() const
    {
        ASSERT_TRUE(waitUntil([&] { return !dialog->isBusy(); }));
    }

    void load()
    {
        answers.choose(project.path());
        const bool isPackedAnew = goesOn(isOutdated && isPacked, [this] {
            press(*dialog, "选择目录...");
            finish();
        });
        ASSERT_TRUE(showsText(*dialog, "JLAS 已加载：2 个 LAS"));
        if (isPackedAnew)
            for (Sortie& sortie : sorties)
                sortie.loaded = sortie.onDisk;
        analysed.reset();
        isOutdated = !isPackedAnew;
        isPacked = true;
    }

    void choose(std::size_t sortie) const
    {
        editor<QComboBox>(*dialog, "实际架次：")->setCurrentIndex(int(sortie));
    }

    void analyse()
    {
        press(*dialog, "开始分析");
        finish();
        const auto& choice = *editor<QComboBox>(*dialog, "实际架次：");
        analysed = sorties[choice.currentIndex()].loaded;
        analysedName = choice.currentText();
    }

    /// The last analysis stays, under its sortie's name, whichever is chosen next.
    void check() override
    {
        const auto& table = *dialog->findChild<QTableWidget*>();
        ASSERT_EQ(table.rowCount(), analysed ? 3 : 0);
        ASSERT_EQ(button(*dialog, "导出诊断报告...")->isEnabled(), analysed.has_value());
        if (!analysed)
            return;
        const QString name = dialog->findChild<QTreeWidget*>()->topLevelItem(0)->text(0);
        EXPECT_TRUE(name.startsWith("架次 " + analysedName)) << name.toStdString();
        for (const int row : {0, 1, 2})
            expectNear("between " + table.item(row, 0)->text().toStdString(),
                       table.item(row, 2)->text().toDouble(),
                       analysed->at(row) - analysed->at(row + 1), 0.002);

        answers.choose(project.path("报告.txt"));
        press(*dialog, "导出诊断报告...");
        const double mean = std::accumulate(analysed->begin(), analysed->end(), 0.) / 4;
        static const QRegularExpression correction("(?:^|\n)(\\d),是,(-?[\\d.]+)");
        const QString report = project.read("报告.txt");
        for (auto found = correction.globalMatch(report); found.hasNext();) {
            const auto strip = found.next();
            expectNear("correction of strip " + strip.captured(1).toStdString(),
                       strip.captured(2).toDouble(),
                       mean - analysed->at(strip.captured(1).toInt() - 1), 0.002);
        }
    }

    ModalAnswers answers;
    TempFolder project;
    QPointer<FlightLayerAdjustmentWorkbench> dialog;
    Sortie sorties[2] = {{"上午", 100000}, {"下午", 200000}};
    std::optional<Offsets> analysed;
    QString analysedName;
    bool isPacked = false, isOutdated = false;
    int writes = 0;
};

TEST(FlightLayerWalk, TheTableHoldsWhatLiesBetweenTheStrips)
{
    TakeWalks<FlightLayerDay>({.walks = 1, .steps = 8});
}

} // namespace
