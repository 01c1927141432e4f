#include <QApplication>
#include <QFile>
#include <QGenericPlugin>
#include <QMessageBox>
#include <QPushButton>
#include <QSslConfiguration>
#include <QTimer>

/// Stands in for the user of a built program, so that the programs need no switches for tests. Qt
/// loads it for QT_QPA_GENERIC_PLUGINS=operator, in every process that inherits the variable.
/// It appends each message box's text to the file JQ_OPERATOR_LOG and presses the default button,
/// and it trusts the server certificate in the file JQ_OPERATOR_TRUSTS.
class OperatorPlugin final : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "operator.json")

public:
    QObject* create(const QString&, const QString&) override
    {
        if (qEnvironmentVariableIsSet("JQ_OPERATOR_TRUSTS")) {
            auto configuration = QSslConfiguration::defaultConfiguration();
            configuration.addCaCertificates(qEnvironmentVariable("JQ_OPERATOR_TRUSTS"));
            QSslConfiguration::setDefaultConfiguration(configuration);
        }
        auto* timer = new QTimer;
        connect(timer, &QTimer::timeout, &answerBox);
        timer->start(10);
        return timer;
    }

private:
    static void answerBox()
    {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        if (!box)
            return;
        QFile log(qEnvironmentVariable("JQ_OPERATOR_LOG"));
        if (log.open(QIODevice::Append))
            log.write(box->text().toUtf8() + '\n');
        (box->defaultButton() ? box->defaultButton() : box->buttons().first())->click();
    }
};

#include "OperatorPlugin.moc"
