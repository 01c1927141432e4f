#include "SettingsFixture.h"
#include "gnss/store/AntennaLibraryFile.h"
#include "settings/GnssAntennaManagerDialog.h"

#include <QListWidget>

using namespace JqTest;
using JqDomain::Gnss::AntennaModel;

namespace {

AntennaModel antenna(const std::string& manufacturer, const std::string& name)
{
    AntennaModel model;
    model.id = model.name = name;
    model.manufacturer = manufacturer;
    model.slantRadius = 0.123456789;
    model.bottomToPhaseCenter = 0.05;
    return model;
}

class AntennaManager : public testing::Test {
protected:
    void open(const std::vector<AntennaModel>& models = {antenna("B", "B1"), antenna("A", "A1"),
                                                         antenna("B", "B2")})
    {
        if (!models.empty())
            JqIO::Gnss::SaveAntennaFile(path.toStdString(), models);
        dialog.emplace(nullptr, path);
        dialog->show();
    }

    /// The entries of both lists, the current ones in brackets.
    QString lists()
    {
        QApplication::processEvents();
        QStringList texts;
        for (const auto* list : {&child<QListWidget>(*dialog, "antennaManufacturers"),
                                 &child<QListWidget>(*dialog, "antennaModels")})
            for (int row = 0; row < list->count(); ++row)
                texts << (row == list->currentRow() ? "[%1]" : QString("%1"))
                             .arg(list->item(row)->text());
        return texts.join(' ');
    }

    void choose(const QString& list, int row)
    {
        child<QListWidget>(*dialog, list).setCurrentRow(row);
    }
    QLineEdit& field(const QString& name) { return child(*dialog, name); }
    std::vector<AntennaModel> saved() const
    {
        return JqIO::Gnss::ReadAntennaFile(path.toStdString());
    }

    TempFolder folder;
    const QString path = folder.path("antennas.json");
    ModalAnswers answers;
    std::optional<DuVazuVa::GnssAntennaManagerDialog> dialog;
};

TEST_F(AntennaManager, TheFirstEntryCreatesTheFile)
{
    open({});
    EXPECT_TRUE(showsText(*dialog, "0 款天线。"));
    press(*dialog, "新增天线");
    EXPECT_EQ(lists(), "[新厂商] [新天线型号]");
    type(field("antennaBottomOffset"), "0");
    press(*dialog, "保存");
    ASSERT_EQ(saved().size(), 1u);
    EXPECT_EQ(saved()[0].bottomToPhaseCenter, 0.0);
    EXPECT_EQ(saved()[0].slantRadius, std::nullopt);
}

TEST_F(AntennaManager, TheListsFollowRenamingAndDeleting)
{
    open();
    EXPECT_EQ(lists(), "A [B] [B1] B2");
    type(field("antennaManufacturer"), "C");
    choose("antennaModels", 1);
    EXPECT_EQ(lists(), "A [B] C [B2]");
    type(field("antennaModelName"), "B3");
    choose("antennaManufacturers", 0);
    EXPECT_EQ(lists(), "[A] B C [A1]");
    press(*dialog, "删除天线");
    EXPECT_EQ(lists(), "[B] C [B3]");
    press(*dialog, "保存");
    ASSERT_EQ(saved().size(), 2u);
    for (const AntennaModel& model : saved())
        EXPECT_EQ(model.slantRadius, 0.123456789);
}

TEST_F(AntennaManager, AnInvalidFieldKeepsItsEntryCurrent)
{
    open();
    type(field("antennaSlantRadius"), "-1");
    const std::function<void()> attempts[] = {
        [&] { choose("antennaModels", 1); },
        [&] { choose("antennaManufacturers", 0); },
        [&] { press(*dialog, "新增天线"); },
        [&] { press(*dialog, "保存"); },
    };
    for (const auto& attempt : attempts) {
        attempt();
        EXPECT_EQ(lists(), "A [B] [B1] B2");
        EXPECT_EQ(field("antennaSlantRadius").text(), "-1");
    }
    EXPECT_EQ(answers.boxes().size(), 4);
    EXPECT_EQ(answers.lastBox().text, "参数必须为非负有限数值，未知请留空");
}

TEST_F(AntennaManager, NeverWritesOverAFileThatItHasNotRead)
{
    open();
    type(field("antennaModelName"), "mine");
    folder.write("antennas.json", "{broken");
    press(*dialog, "保存");
    EXPECT_EQ(answers.lastBox().text, "antennas.json 已被外部修改，请重新加载后再保存");
    answers.answer("放弃修改并重新加载");
    press(*dialog, "重新加载");
    EXPECT_FALSE(button(*dialog, "保存")->isEnabled());

    JqIO::Gnss::SaveAntennaFile(path.toStdString(), {antenna("X", "theirs")});
    answers.answer("取消").answer("放弃修改并重新加载");
    press(*dialog, "重新加载");
    EXPECT_EQ(field("antennaModelName").text(), "mine");
    press(*dialog, "重新加载");
    press(*dialog, "重新加载"); // nothing to ask about
    EXPECT_EQ(lists(), "[X] [theirs]");
    press(*dialog, "保存");
    EXPECT_EQ(dialog->result(), QDialog::Accepted);
}

TEST_F(AntennaManager, AsksBeforeEscapeLosesTypedParameters)
{
    open();
    type(field("antennaModelName"), "mine");
    answers.answer(QMessageBox::No).answer(QMessageBox::Yes);
    dialog->reject();
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_EQ(field("antennaModelName").text(), "mine");
    dialog->reject();
    EXPECT_FALSE(dialog->isVisible());

    open();
    dialog->reject(); // nothing to ask about
    EXPECT_FALSE(dialog->isVisible());
}

TEST_F(AntennaManager, EnterLeadsFromFieldToFieldAndSavesOnlyOnTheButton)
{
    open();
    child<QListWidget>(*dialog, "antennaModels").setFocus();
    pressEnter(*dialog->focusWidget());
    ASSERT_TRUE(dialog->isVisible());
    button(*dialog, "新增天线")->setFocus();
    pressEnter(*dialog->focusWidget());
    for (const auto& [name, text] : {std::pair("antennaManufacturer", "M"),
                                     {"antennaModelName", "GR-5"},
                                     {"antennaSlantRadius", "0.095"},
                                     {"antennaBottomOffset", "0.053"}}) {
        ASSERT_EQ(dialog->focusWidget(), &field(name));
        type(field(name), text);
        pressEnter(field(name));
        EXPECT_TRUE(dialog->isVisible());
    }
    EXPECT_EQ(saved().size(), 3u);
    pressEnter(*dialog->focusWidget());
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_EQ(saved().back().slantRadius, 0.095);
}

} // namespace
