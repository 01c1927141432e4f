#include "gnss/store/GnssCacheIO.h"

#include "Errors.h"
#include "files/Sha256Digest.h"
#include "files/WriteFailure.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QDebug>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QJsonDocument>
#include <QSqlDatabase>
#include <QSqlError>
#include <QSqlQuery>
#include <QVariant>

#include <cerrno>
#include <map>
#include <optional>

namespace JqIO::Gnss {

namespace {

/// An `errno` for the reasons that SQLite knows by codes of its own.
int DiskErrorOf(const QSqlDatabase& database, const QSqlError& error)
{
    constexpr int ReadOnly = 8;
    constexpr int Full = 13;
    constexpr int CannotOpen = 14;
    const int code = error.nativeErrorCode().toInt() & 0xff; // the rest tells where it happened
    const bool cannotCreate = code == CannotOpen &&
                              !database.connectOptions().contains("READONLY") &&
                              !QFileInfo(QFileInfo(database.databaseName()).path()).isWritable();
    // A failed commit comes without its code.
    const bool isFull = code == Full || error.databaseText().contains("disk is full");
    return isFull ? ENOSPC : code == ReadOnly || cannotCreate ? EROFS : 0;
}

QString DatabaseError(const QSqlDatabase& database, const QString& stage, const QSqlError& error,
                      const QString& sql = {})
{
    const QString code = error.nativeErrorCode();
    const QString message =
        QString(
            "工程数据库操作失败：%1\n数据库：%2\n阶段：%3\nSQLite错误码：%4；Qt错误类型：%5\nSQL：%6\nTEMP：%7\nTMP：%8")
            .arg(error.text(),
                 QDir::toNativeSeparators(QFileInfo(database.databaseName()).absoluteFilePath()),
                 stage, code.isEmpty() ? QString("驱动未提供") : code,
                 QString::number(int(error.type())), sql, qEnvironmentVariable("TEMP"),
                 qEnvironmentVariable("TMP"));
    qWarning().noquote() << message;
    const QString reason =
        DescribeWriteFailure(DiskErrorOf(database, error), database.databaseName());
    return reason.isEmpty() ? message : reason;
}

/// A prepared statement whose failures name a stage. Rows are fetched forward only: otherwise Qt
/// would keep every row read, that is a whole cache, in memory.
class Statement {
public:
    Statement(const QSqlDatabase& database, const QString& sql, const char* stage)
        : m_database(database), m_query(database), m_sql(sql), m_stage(stage)
    {
        m_query.setForwardOnly(true);
        if (!m_query.prepare(sql))
            ThrowRuntimeError(
                DatabaseError(database, QString(stage) + "（准备SQL）", m_query.lastError(), sql));
    }

    Statement& Run(std::initializer_list<QVariant> values = {})
    {
        int position = 0;
        for (const QVariant& value : values)
            m_query.bindValue(position++, value);
        if (!m_query.exec())
            FailAtStage();
        return *this;
    }

    /// A damaged file is a failure, not the end of the rows.
    bool Next()
    {
        if (m_query.next())
            return true;
        if (m_query.lastError().isValid())
            FailAtStage();
        return false;
    }

    QVariant operator[](int column) const { return m_query.value(column); }

    std::vector<std::string> FirstColumn()
    {
        std::vector<std::string> texts;
        while (Next())
            texts.push_back(m_query.value(0).toString().toStdString());
        return texts;
    }

private:
    [[noreturn]] void FailAtStage() const
    {
        ThrowRuntimeError(DatabaseError(m_database, m_stage, m_query.lastError(), m_sql));
    }

    const QSqlDatabase& m_database;
    QSqlQuery m_query;
    QString m_sql;
    const char* m_stage;
};

void ExecuteSchemaStatement(const QSqlDatabase& database, const QString& sql)
{
    QSqlQuery query(database);
    if (!query.exec(sql))
        ThrowRuntimeError(DatabaseError(database, "初始化缓存", query.lastError(), sql));
}

void CreateSchema(const QSqlDatabase& database, bool durable, int pageBytes)
{
    ExecuteSchemaStatement(database, "PRAGMA page_size=" + QString::number(pageBytes));
    for (const char* sql : {
             durable ? "PRAGMA journal_mode=DELETE" : "PRAGMA journal_mode=MEMORY",
             durable ? "PRAGMA synchronous=FULL" : "PRAGMA synchronous=OFF",
             "CREATE TABLE IF NOT EXISTS meta(key TEXT PRIMARY KEY,value BLOB NOT NULL)",
             "CREATE TABLE IF NOT EXISTS assets(id TEXT PRIMARY KEY,metadata BLOB NOT NULL)",
             "CREATE TABLE IF NOT EXISTS blocks(asset TEXT NOT NULL,kind TEXT NOT NULL,"
             "sequence INTEGER NOT NULL,start REAL NOT NULL,end REAL NOT NULL,data BLOB NOT NULL,"
             "digest BLOB NOT NULL,PRIMARY KEY(asset,kind,sequence))",
             "CREATE INDEX IF NOT EXISTS block_time ON blocks(asset,kind,start,end)",
             "INSERT OR IGNORE INTO meta VALUES('format','VeZevoCache/1')",
         })
        ExecuteSchemaStatement(database, sql);
}

/// Qt would bind a default-constructed array as NULL.
QByteArray Blob(const QByteArray& bytes)
{
    return bytes.isNull() ? QByteArray("") : bytes;
}

void CheckDigest(const QByteArray& data, const QVariant& digest)
{
    Require(Sha256(data) == digest.toByteArray(), "工程内部数据块校验失败");
}

void CheckDeclaredCounts(const QJsonObject& declared, const std::map<QString, int>& found)
{
    for (auto entry = declared.begin(); entry != declared.end(); ++entry) {
        if (entry.value().toInt() >= 1 && !found.contains(entry.key()))
            ThrowRuntimeError("工程内部缓存缺少声明的数据块：" + entry.key());
    }
    for (const auto& [kind, count] : found)
        Require(!declared.contains(kind) || declared[kind].toInt() == count,
                "工程内部缓存数据块数量不一致");
}

/// Qt sets up its drivers on first use. When two threads are first at once, it registers their
/// clean-up twice, and the program then never ends.
QSqlDatabase AddConnection(const QString& name)
{
    [[maybe_unused]] static const bool isSetUp = QSqlDatabase::isDriverAvailable("QSQLITE");
    return QSqlDatabase::addDatabase("QSQLITE", name);
}

} // namespace

struct CacheDatabase::Impl {
    enum class Access { ReadOnly, Durable, Scratch };

    QString connection = JqShared::NewUuid();
    QSqlDatabase database = AddConnection(connection);
    std::optional<Statement> writeBlock;

    ~Impl()
    {
        writeBlock.reset();
        database.close();
        database = QSqlDatabase();
        QSqlDatabase::removeDatabase(connection);
    }

    void Open(const std::string& path, Access access, int pageBytes = Scratch().pageBytes)
    {
        // SQLite would take an empty name for a private database that vanishes on closing.
        if (path.empty())
            ThrowRuntimeError(DatabaseError(database, "打开数据库",
                                            QSqlError("路径为空", {}, QSqlError::ConnectionError)));
        database.setDatabaseName(ToQString(path));
        database.setConnectOptions(access == Access::ReadOnly
                                       ? "QSQLITE_OPEN_READONLY;QSQLITE_BUSY_TIMEOUT=5000"
                                       : "QSQLITE_BUSY_TIMEOUT=5000");
        if (!database.open())
            ThrowRuntimeError(DatabaseError(database, "打开数据库", database.lastError()));
        if (access != Access::ReadOnly)
            CreateSchema(database, access == Access::Durable, pageBytes);

        Statement format(database, "SELECT value FROM meta WHERE key='format'", "检查缓存格式");
        Require(format.Run().Next() && format[0].toString() == "VeZevoCache/1",
                "不支持的工程数据库版本");
    }
};

CacheDatabase::CacheDatabase(const std::string& path, bool writable) : m(std::make_unique<Impl>())
{
    m->Open(path, writable ? Impl::Access::Durable : Impl::Access::ReadOnly);
}

CacheDatabase::CacheDatabase(const std::string& path, Scratch scratch) : m(std::make_unique<Impl>())
{
    m->Open(path, Impl::Access::Scratch, scratch.pageBytes);
}

CacheDatabase::~CacheDatabase() = default;

bool CacheDatabase::HasAsset(const std::string& asset) const
{
    return Statement(m->database, "SELECT 1 FROM assets WHERE id=?", "检查资产是否存在")
        .Run({ToQString(asset)})
        .Next();
}

QJsonObject CacheDatabase::ReadAssetMetadata(const std::string& asset) const
{
    Statement row(m->database, "SELECT metadata FROM assets WHERE id=?", "读取资产元信息");
    Require(row.Run({ToQString(asset)}).Next(), "工程内部数据缺失：" + asset);
    const auto metadata = QJsonDocument::fromJson(row[0].toByteArray());
    Require(metadata.isObject(), "工程内部数据元信息损坏");
    return metadata.object();
}

void CacheDatabase::WriteAssetMetadata(const std::string& asset, const QJsonObject& metadata)
{
    Statement(m->database, "INSERT OR REPLACE INTO assets VALUES(?,?)", "写入资产元信息")
        .Run({ToQString(asset), QJsonDocument(metadata).toJson(QJsonDocument::Compact)});
}

void CacheDatabase::InsertBlock(const std::string& asset, const std::string& kind,
                                const CacheBlock& block, const QByteArray& digest)
{
    if (!m->writeBlock)
        m->writeBlock.emplace(m->database, "INSERT OR REPLACE INTO blocks VALUES(?,?,?,?,?,?,?)",
                              "写入观测或星历数据块");
    m->writeBlock->Run({ToQString(asset), ToQString(kind), block.sequence, block.start, block.end,
                        Blob(block.data), digest});
}

void CacheDatabase::WriteBlock(const std::string& asset, const std::string& kind,
                               const CacheBlock& block)
{
    InsertBlock(asset, kind, block, Sha256(block.data));
}

void CacheDatabase::ReadBlocks(const std::string& asset, const std::string& kind, double from,
                               double to, const BlockCallback& callback) const
{
    Statement row(m->database,
                  "SELECT sequence,start,end,data,digest FROM blocks "
                  "INDEXED BY sqlite_autoindex_blocks_1 "
                  "WHERE asset=? AND kind=? AND end>=? AND start<=? ORDER BY sequence",
                  "读取数据块");
    row.Run({ToQString(asset), ToQString(kind), from, to});
    while (row.Next()) {
        const CacheBlock block{row[0].toInt(), row[1].toDouble(), row[2].toDouble(),
                               row[3].toByteArray()};
        CheckDigest(block.data, row[4]);
        callback(block);
    }
}

int CacheDatabase::CopyBlocks(const CacheDatabase& source, const std::string& asset,
                              const std::string& kind)
{
    Statement row(source.m->database,
                  "SELECT sequence,start,end,data,digest FROM blocks "
                  "INDEXED BY sqlite_autoindex_blocks_1 WHERE asset=? AND kind=? ORDER BY sequence",
                  "复制数据块");
    row.Run({ToQString(asset), ToQString(kind)});
    int count = 0;
    for (; row.Next(); ++count)
        InsertBlock(asset, kind,
                    {row[0].toInt(), row[1].toDouble(), row[2].toDouble(), row[3].toByteArray()},
                    row[4].toByteArray());
    return count;
}

void CacheDatabase::CopyAsset(const CacheDatabase& source, const std::string& asset)
{
    if (HasAsset(asset))
        return;
    const QJsonObject metadata = source.ReadAssetMetadata(asset);
    const auto kinds =
        Statement(source.m->database, "SELECT DISTINCT kind FROM blocks WHERE asset=?",
                  "复制资产：查询数据块类型")
            .Run({ToQString(asset)})
            .FirstColumn();
    for (const auto& kind : kinds)
        CopyBlocks(source, asset, kind);
    // Last, so that an asset that can be found is complete.
    WriteAssetMetadata(asset, metadata);
}

void CacheDatabase::VerifyAsset(const std::string& asset,
                                const std::vector<std::string>& requiredKinds,
                                const VerifyTick& tick) const
{
    const QJsonObject metadata = ReadAssetMetadata(asset);
    Statement row(m->database,
                  "SELECT kind,sequence,data,digest FROM blocks "
                  "INDEXED BY sqlite_autoindex_blocks_1 WHERE asset=? ORDER BY kind,sequence",
                  "验证缓存数据块");
    row.Run({ToQString(asset)});
    std::map<QString, int> counts;
    while (row.Next()) {
        if (tick)
            tick();
        const int expected = counts[row[0].toString()]++;
        Require(row[1].toLongLong() == expected, "工程内部缓存数据块序号不完整");
        CheckDigest(row[2].toByteArray(), row[3]);
    }
    for (const auto& kind : requiredKinds)
        Require(counts.contains(ToQString(kind)), "工程内部缓存缺少数据块：" + kind);
    CheckDeclaredCounts(metadata["blockCounts"].toObject(), counts);
}

void CacheDatabase::VerifyAsset(const std::string& asset, const std::string& requiredKind,
                                const VerifyTick& tick) const
{
    VerifyAsset(asset, std::vector{requiredKind}, tick);
}

void CacheDatabase::VerifyAsset(const std::string& asset,
                                std::initializer_list<std::string> requiredKinds,
                                const VerifyTick& tick) const
{
    VerifyAsset(asset, std::vector<std::string>(requiredKinds), tick);
}

QByteArray CacheDatabase::ReadProjectManifest() const
{
    Statement row(m->database, "SELECT value FROM meta WHERE key='project'", "读取工程清单");
    Require(row.Run().Next(), "工程文件缺少项目清单");
    const QByteArray manifest = row[0].toByteArray();
    Statement digest(m->database, "SELECT value FROM meta WHERE key='digest'", "读取工程校验值");
    Require(!digest.Run().Next() || Sha256(manifest) == digest[0].toByteArray(),
            "工程文件已损坏：内容与保存时不一致");
    return manifest;
}

void CacheDatabase::WriteProjectManifest(const QByteArray& manifest)
{
    Statement(m->database, "INSERT OR REPLACE INTO meta VALUES('project',?),('digest',?)",
              "写入工程清单")
        .Run({Blob(manifest), Sha256(manifest)});
}

std::string CacheDatabase::ReadSaveId() const
{
    Statement row(m->database, "SELECT value FROM meta WHERE key='save'", "读取保存标识");
    return row.Run().Next() ? row[0].toString().toStdString() : std::string();
}

void CacheDatabase::WriteSaveId(const std::string& id)
{
    Statement(m->database, "INSERT OR REPLACE INTO meta VALUES('save',?)", "写入保存标识")
        .Run({ToQString(id)});
}

void CacheDatabase::BeginTransaction()
{
    if (!m->database.transaction())
        ThrowRuntimeError(DatabaseError(m->database, "开始事务", m->database.lastError()));
}

void CacheDatabase::CommitTransaction()
{
    if (!m->database.commit())
        ThrowRuntimeError(DatabaseError(m->database, "提交事务", m->database.lastError()));
}

bool IsSqliteDatabaseFile(const std::string& path)
{
    if (path.empty())
        return false;
    QFile file(ToQString(path));
    return file.open(QIODevice::ReadOnly) && file.read(16) == QByteArray("SQLite format 3", 16);
}

} // namespace JqIO::Gnss
