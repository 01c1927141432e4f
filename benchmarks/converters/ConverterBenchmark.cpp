// How long the windows of Drusket and Lumivex stand still while 500 files are listed, dropped,
// checked and converted, and how long it takes to stop such a batch or to close its window.
#include "DialogDriver.h"
#include "Errors.h"
#include "LongestStop.h"
#include "Measure.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "WindowEvents.h"
#include "app/LastDirectory.h"
#include "app/ProgramFolders.h"
#include "pointcloud/LasConverterDialog.h"
#include "raster/DomToolDialog.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>

using namespace JqBenchmark;
using namespace JqTest;

namespace {

constexpr int FileCount = 500;

struct Converter {
    const char* name;
    const char *sample, *parameters;
    const char *inputs, *chooserKey;
    std::unique_ptr<QDialog> (*open)();
};

template <class Window>
std::unique_ptr<QDialog> Open()
{
    return std::make_unique<Window>();
}

constexpr Converter Converters[] = {
    {"sheets", "Drusket/dom.tif", "Drusket/site.t47", "输入文件：", "DomConverter.InputFiles",
     Open<Drusket::DomToolDialog>},
    {"clouds", "Lumivex/site.las", "Lumivex/site.T47", "输入LAS文件：", "LasConverter.InputFiles",
     Open<Lumivex::LasConverterDialog>},
};

QString Sample(const char* name)
{
    static const QString folder = JqShared::SuiteRootFilePath("samples/");
    return folder + name;
}

class Batch {
public:
    explicit Batch(const Converter& converter) : m_converter(converter)
    {
        const QByteArray file = ReadBytes(Sample(converter.sample));
        JqShared::SetProgramDirectory(m_program.path()); // keeps the last batch
        const QString suffix = QFileInfo(converter.sample).suffix();
        for (int i = 0; i < FileCount; ++i)
            m_files << m_inputs.write(QString("图幅%1.%2").arg(i).arg(suffix), file);
        window = converter.open();
        window->show();
        editor<QLineEdit>(*window, "原始坐标中央子午线：")->setText("117:00:00.00000E");
        editor<QLineEdit>(*window, "T47参数文件：")->insert(Sample(converter.parameters));
        editor<QLineEdit>(*window, "输出目录：")->setText(m_results.path());
    }

    /// With Ctrl+A in the files' folder.
    void choose() const
    {
        JqShared::RememberLastDirectory(m_inputs.path(), m_converter.chooserKey);
        QTimer::singleShot(0, [this] {
            auto* chooser = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            auto* files = chooser->findChild<QAbstractItemView*>("listView");
            Require(waitUntil(
                        [&] { return files->model()->rowCount(files->rootIndex()) == FileCount; }),
                    "no files");
            files->selectAll();
            static_cast<QDialog*>(chooser)->accept();
        });
        press(*window, "添加...");
        Require(list().blockCount() == FileCount, "not chosen");
    }

    void drop() const
    {
        list().clear();
        dropFiles(*list().viewport(), m_files);
        Require(waitUntil([&] { return list().blockCount() == FileCount; }), "not dropped");
    }

    /// Until so many files are converted.
    void convert(int count) const
    {
        press(*window, "开始转换");
        auto* bar = window->findChild<QProgressBar*>("batchFilesBar");
        Require(waitUntil([&] { return bar->value() >= count; }, std::chrono::minutes(10)),
                "not converted");
    }

    void waitForEnd() const
    {
        Require(waitUntil([&] { return button(*window, "开始转换")->isEnabled(); }), "no end");
    }

    std::unique_ptr<QDialog> window;

private:
    QPlainTextEdit& list() const { return *editor<QPlainTextEdit>(*window, m_converter.inputs); }

    const Converter& m_converter;
    TempFolder m_program, m_inputs, m_results;
    QStringList m_files;
};

void Convert(benchmark::State& state, const Converter& converter)
{
    const Batch batch(converter);
    for ([[maybe_unused]] auto each : state) {
        LongestStop choosing;
        batch.choose();
        choosing.report(state, "choose");
        LongestStop dropping;
        batch.drop();
        dropping.report(state, "drop");
        LongestStop converting;
        batch.convert(FileCount);
        batch.waitForEnd();
        converting.report(state, "convert");
    }
}

void Interrupt(benchmark::State& state, const Converter& converter, bool byClosing)
{
    Batch batch(converter);
    batch.choose();
    batch.convert(FileCount / 10);
    ModalAnswers answers;
    for ([[maybe_unused]] auto each : state) {
        if (byClosing) {
            answers.answer(QMessageBox::Yes);
            batch.window->close();
            batch.window.reset(); // as at the program's end
        } else {
            press(*batch.window, "停止");
            batch.waitForEnd();
        }
    }
}

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    const QApplication application(argc, argv);
    const auto add = [](const std::string& name, auto... work) {
        benchmark::RegisterBenchmark(name.c_str(), work...)
            ->Iterations(1)
            ->Unit(benchmark::kMillisecond);
    };
    for (const Converter& converter : Converters) {
        add(converter.name, Convert, converter);
        for (const bool byClosing : {false, true})
            add(converter.name + std::string(byClosing ? "/close" : "/stop"), Interrupt, converter,
                byClosing);
    }
    benchmark::RunSpecifiedBenchmarks();
}
