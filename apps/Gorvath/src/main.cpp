#include "worker/Worker.h"

#include <QCoreApplication>

#include <iostream>

int main(int argc, char* argv[])
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    // The project file is of no use here: a request names all that it needs.
    if (arguments.size() != 3 && (arguments.size() != 5 || arguments[3] != "--project")) {
        std::cerr << "Gorvath 是 Bastolin 的解算进程，由 Bastolin 启动。\n"
                     "用法：Gorvath.exe 请求文件 结果文件 [--project 工程文件]\n";
        return 1;
    }
    return Gorvath::ServeRequest(arguments[1], arguments[2]) ? 0 : 1;
}
