#include "settings/GnssAntennaManagerDialog.h"

#include "Errors.h"
#include "forms/Layouts.h"
#include "forms/Questions.h"
#include "gnss/AntennaAssignment.h"
#include "tables/NumberEdit.h"
#include "text/NewUuid.h"
#include "window/DialogWidgets.h"
#include "window/NamedWidgets.h"
#include "window/WarningBox.h"

#include <QDesktopServices>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QScrollBar>
#include <QSplitter>
#include <QTimer>
#include <QUrl>

namespace DuVazuVa {

using namespace JqService::Gnss;
using namespace RoVuzizUi;
using JqDomain::Gnss::AntennaModel;
using JqShared::Attempt;

namespace {

/// An item of either list holds the index of the entry that a click on it shows.
constexpr int EntryRole = Qt::UserRole;

void AddEntryItem(QListWidget* list, const QString& text, int index, bool current)
{
    auto* item = new QListWidgetItem(text, list);
    item->setData(EntryRole, index);
    if (current)
        list->setCurrentItem(item);
}

/// As far as the current item stays in view.
void RestoreScroll(QListWidget* list, int position)
{
    list->doItemsLayout();
    list->verticalScrollBar()->setValue(position);
    list->scrollToItem(list->currentItem());
}

void ShowParameter(QLineEdit* edit, std::optional<double> value)
{
    edit->setInputMethodHints(Qt::ImhPreferNumbers);
    if (value)
        SetNumberText(edit, *value, 6);
    else
        ClearNumberText(edit);
}

std::optional<double> ReadParameter(const QLineEdit* edit)
{
    if (edit->text().trimmed().isEmpty())
        return {};
    bool ok = false;
    const double value = ReadNumericEdit(edit, &ok);
    Require(ok && value >= 0, "参数必须为非负有限数值，未知请留空");
    return value;
}

} // namespace

struct GnssAntennaManagerDialog::Impl {
    QListWidget* manufacturers = Named("antennaManufacturers", new QListWidget);
    QListWidget* models = Named("antennaModels", new QListWidget);
    QLineEdit* manufacturer = Named("antennaManufacturer", new QLineEdit);
    QLineEdit* name = Named("antennaModelName", new QLineEdit);
    QLineEdit* radius = Named("antennaSlantRadius", new QLineEdit);
    QLineEdit* offset = Named("antennaBottomOffset", new QLineEdit);
    QLabel* status = MakeTextLabel();
    QPushButton* add = MakeActionButton("新增天线", "antennaAddModel");
    QPushButton* remove = MakeActionButton("删除天线");
    QPushButton* reload = MakeActionButton("重新加载", "antennaReload");
    QPushButton* open = MakeActionButton("打开文件");
    QDialogButtonBox* buttons =
        new QDialogButtonBox(QDialogButtonBox::Save | QDialogButtonBox::Cancel);
    QPushButton* save = buttons->button(QDialogButtonBox::Save);

    std::array<QLineEdit*, 4> fields() const { return {manufacturer, name, radius, offset}; }
};

GnssAntennaManagerDialog::GnssAntennaManagerDialog(QWidget* parent, const QString& path)
    : QDialog(parent), m(std::make_unique<Impl>()),
      m_path(path.isEmpty() ? ToQString(AntennaLibraryPathText()) : path)
{
    setObjectName("gnssAntennaManager");
    setWindowTitle("天线管理器");
    resize(940, 470);
    m->save->setText("保存");
    m->buttons->button(QDialogButtonBox::Cancel)->setText("取消");
    m->manufacturers->setMinimumWidth(150);
    m->models->setMinimumWidth(180);
    auto* pathLabel = MakeTextLabel(m_path);
    pathLabel->setTextInteractionFlags(Qt::TextSelectableByMouse);
    auto* splitter = new QSplitter;
    splitter->addWidget(Panel(Column({"厂商", Grow(m->manufacturers)})));
    splitter->addWidget(Panel(Column({"型号", Grow(m->models)})));
    splitter->addWidget(Panel(Column({
        Form({
            {"厂商", m->manufacturer},
            {"天线型号", m->name},
            {"斜高半径 r (m)", m->radius},
            {"底部至相位中心高 H0 (m)", m->offset},
        }),
        MakeNoteLabel(
            "底部高（杆高） = √(斜高² − 半径²)\n相位中心高 = 底部高 + H0\n\n所有参数单位为米。未知参数留空；零表示确认值为零。"),
        Stretch(),
    })));
    splitter->setStretchFactor(2, 1);
    setLayout(Column({pathLabel, Grow(splitter), m->status,
                      Row({m->add, m->remove, m->reload, m->open, Stretch()}), m->buttons}));
    connectWidgets();
    edit(-1);
    load();
}

GnssAntennaManagerDialog::~GnssAntennaManagerDialog() = default;

void GnssAntennaManagerDialog::connectWidgets()
{
    for (const QListWidget* list : {m->manufacturers, m->models}) {
        connect(list, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem* item) {
            if (item)
                switchTo(item->data(EntryRole).toInt());
        });
    }
    for (const QLineEdit* field : m->fields()) {
        connect(field, &QLineEdit::textEdited, this, [this] {
            m_dirty = true;
            if (m->save->isEnabled())
                m->status->setText("参数已修改，点击保存后写入文件。");
        });
    }
    using Dialog = GnssAntennaManagerDialog;
    connect(m->add, &QPushButton::clicked, this, &Dialog::addModel);
    connect(m->remove, &QPushButton::clicked, this, &Dialog::removeModel);
    connect(m->reload, &QPushButton::clicked, this, &Dialog::reload);
    connect(m->open, &QPushButton::clicked, this, &Dialog::openFile);
    connect(m->buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(m->buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

// Saving takes the focus on its own button: a model without its numbers is of no use.
void GnssAntennaManagerDialog::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        return QDialog::keyPressEvent(event);
    const auto fields = m->fields();
    const auto field = std::ranges::find(fields, focusWidget());
    if (field == fields.end()) {
        if (auto* button = qobject_cast<QPushButton*>(focusWidget()))
            button->click();
        return;
    }
    QWidget* next = field + 1 == fields.end() ? static_cast<QWidget*>(m->save) : *(field + 1);
    next->setFocus(Qt::TabFocusReason);
}

void GnssAntennaManagerDialog::load()
{
    std::string error;
    const bool loaded = Attempt(&error, [&] {
        const std::string path = ToUtf8StdString(m_path);
        const std::string version = AntennaLibraryFileVersion(path);
        auto models = LoadAntennaLibrary(path);
        Require(AntennaLibraryFileVersion(path) == version,
                "读取过程中天线文件发生修改，请重新加载");
        m_models = std::move(models);
        m_loadedVersion = version;
    });
    m->save->setEnabled(loaded);
    m->add->setEnabled(loaded);
    if (!loaded)
        return m->status->setText(ToQString(error));
    m_dirty = false;
    edit(m_models.empty() ? -1 : 0);
    showLists();
    m->status->setText(
        QString("%1 款天线。可直接编辑上方文件，修改后点击“重新加载”。").arg(m_models.size()));
}

void GnssAntennaManagerDialog::edit(int index)
{
    m_current = index;
    const AntennaModel model = index < 0 ? AntennaModel() : m_models.at(index);
    m->manufacturer->setText(ToQString(model.manufacturer));
    m->name->setText(ToQString(model.name));
    ShowParameter(m->radius, model.slantRadius);
    ShowParameter(m->offset, model.bottomToPhaseCenter);
    for (QLineEdit* field : m->fields())
        field->setEnabled(index >= 0);
    m->remove->setEnabled(index >= 0);
}

void GnssAntennaManagerDialog::showLists()
{
    std::map<QString, int> firstEntries;
    for (int index = 0; const AntennaModel& model : m_models)
        firstEntries.emplace(ToQString(model.manufacturer), index++);

    const int makersScroll = m->manufacturers->verticalScrollBar()->value();
    const int modelsScroll = m->models->verticalScrollBar()->value();
    const QSignalBlocker makersBlocker(m->manufacturers);
    const QSignalBlocker modelsBlocker(m->models);
    m->manufacturers->clear();
    m->models->clear();
    if (m_current < 0)
        return;
    const std::string& maker = m_models[m_current].manufacturer;
    for (const auto& [text, index] : firstEntries)
        AddEntryItem(m->manufacturers, text, index, m_models[index].manufacturer == maker);
    for (int index = 0; index < std::ssize(m_models); ++index)
        if (m_models[index].manufacturer == maker)
            AddEntryItem(m->models, ToQString(m_models[index].name), index, index == m_current);
    RestoreScroll(m->manufacturers, makersScroll);
    RestoreScroll(m->models, modelsScroll);
}

std::string GnssAntennaManagerDialog::commit()
{
    if (m_current < 0)
        return {};
    AntennaModel model = m_models[m_current];
    std::string error;
    const bool valid = Attempt(&error, [&] {
        model.manufacturer = ToUtf8StdString(m->manufacturer->text().trimmed());
        model.name = ToUtf8StdString(m->name->text().trimmed());
        Require(!model.manufacturer.empty() && !model.name.empty(), "厂商和天线型号不能为空");
        model.slantRadius = ReadParameter(m->radius);
        model.bottomToPhaseCenter = ReadParameter(m->offset);
    });
    if (valid)
        m_models[m_current] = std::move(model);
    return error;
}

void GnssAntennaManagerDialog::switchTo(int index)
{
    const std::string error = commit();
    if (error.empty())
        edit(index);
    // Not inside the mouse press, at whose end Qt selects the clicked row again.
    QTimer::singleShot(0, this, [this, error] {
        showLists();
        succeeded(error);
    });
}

bool GnssAntennaManagerDialog::succeeded(const std::string& error)
{
    return AcceptedOrWarn(this, "天线参数", error);
}

void GnssAntennaManagerDialog::addModel()
{
    if (!succeeded(commit()))
        return;
    const QListWidgetItem* maker = m->manufacturers->currentItem();
    AntennaModel& added = m_models.emplace_back();
    added.id = JqShared::NewUuid().toStdString();
    added.manufacturer = maker ? ToUtf8StdString(maker->text()) : "新厂商";
    added.name = "新天线型号";
    m_dirty = true;
    edit(int(m_models.size()) - 1);
    showLists();
    m->manufacturer->setFocus(); // Enter leads on through the fields
    m->manufacturer->selectAll();
}

void GnssAntennaManagerDialog::removeModel()
{
    m_models.erase(m_models.begin() + m_current);
    m_dirty = true;
    edit(std::min(m_current, int(m_models.size()) - 1));
    showLists();
}

void GnssAntennaManagerDialog::reload()
{
    if (!m_dirty ||
        AskToProceed(this, "重新加载", "重新加载会放弃当前未保存的修改。", "放弃修改并重新加载"))
        load();
}

void GnssAntennaManagerDialog::openFile()
{
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(m_path)))
        QMessageBox::information(this, "天线文件", "请用文本编辑器打开：\n" + m_path);
}

void GnssAntennaManagerDialog::accept()
{
    std::string error = commit();
    if (error.empty() && Attempt(&error, [this] {
            SaveAntennaLibrary(m_models, m_loadedVersion, ToUtf8StdString(m_path));
        }))
        return QDialog::accept();
    showLists();
    succeeded(error);
}

void GnssAntennaManagerDialog::reject()
{
    if (MayDiscard(this, "关闭天线管理器", {m_dirty ? "天线参数的修改" : QString()}))
        QDialog::reject();
}

} // namespace DuVazuVa
