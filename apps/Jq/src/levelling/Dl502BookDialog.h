#pragma once

#include "hub/FileToolDialog.h"

namespace Jq {

class BookFilesGroup;

/// Turns a DL502 file into a levelling book; the two classes below say into which.
class Dl502BookDialog : public FileToolDialog {
    Q_OBJECT

protected:
    enum Book { RoundTrip, OneWay };

    Dl502BookDialog(Book book, QWidget* parent);

private:
    void onCompute();
    template <class Result>
    void showResult(const Result& result);

    Book m_book;
    BookFilesGroup* m_files;
};

class Dl502BbffDialog final : public Dl502BookDialog {
public:
    explicit Dl502BbffDialog(QWidget* parent = nullptr) : Dl502BookDialog(RoundTrip, parent) {}
};

class Dl502OneWayBbffDialog final : public Dl502BookDialog {
public:
    explicit Dl502OneWayBbffDialog(QWidget* parent = nullptr) : Dl502BookDialog(OneWay, parent) {}
};

} // namespace Jq
