#include "UpdaterTestKit.h"
#include "update/ManifestSignature.h"
#include "update/UpdaterSettings.h"

using namespace JqTest;
using testing::StartsWith;

namespace Vantrel {
namespace {

const QString Hash(64, 'a');

QJsonObject Entry(const QJsonObject& changes = {})
{
    QJsonObject entry{{"edition", "Jq"}, {"path", "a.so"}, {"size", 1}, {"sha256", Hash}};
    for (const QString& key : changes.keys())
        entry[key] = changes[key];
    return entry;
}

QByteArray ManifestWith(const QString& key, const QJsonValue& value)
{
    QJsonObject object{{"schemaVersion", 1},
                       {"version", " 2026.8.28.1 "},
                       {"fileBaseUrl", "https://sample.invalid/"},
                       {"files", QJsonArray()}};
    object.insert(key, value);
    return QJsonDocument(object).toJson();
}

TEST(UpdateManifest, ReadsLenientFields)
{
    const auto manifest = ParseUpdateManifest(ManifestWith(
        "files", QJsonArray{Entry({{"size", "5000000000"}, {"sha256", Hash.toUpper()}}),
                            Entry({{"edition", "DeVoz"}, {"mutable", true}})}));
    EXPECT_EQ(manifest.version, "2026.8.28.1");
    ASSERT_EQ(manifest.files.size(), 2);
    EXPECT_EQ(manifest.files[0].size, 5'000'000'000);
    EXPECT_EQ(manifest.files[0].sha256, Hash);
    EXPECT_FALSE(manifest.files[0].isMutable);
    EXPECT_TRUE(manifest.files[1].isMutable);
}

TEST(UpdateManifest, NamesItsFirstFault)
{
    const auto file = [](const QJsonObject& changes) {
        return ManifestWith("files", QJsonArray{Entry(changes)});
    };
    const auto processes = [](const QString& edition, const QString& name) {
        return ManifestWith("processes", QJsonObject{{edition, QJsonArray{name}}});
    };
    const std::pair<QByteArray, std::string> cases[] = {
        {"[]", "更新清单不是有效 JSON："},
        {ManifestWith("schemaVersion", QJsonValue::Undefined), "不支持的更新清单版本：-1"},
        {ManifestWith("version", "1.2.3"), "更新版本号格式无效：1.2.3"},
        {ManifestWith("version", "1.2.3.18446744073709551616"), "更新版本号格式无效："},
        {ManifestWith("displayVersion", 26), "显示版本号格式无效："},
        {ManifestWith("fileBaseUrl", "files/"), "更新文件基础地址无效"},
        {processes("jq", "Jq.exe"), "更新清单包含无效进程分组：jq"},
        {processes("Jq", "Jq.EXE"), "更新清单包含无效进程名：Jq.EXE"},
        {processes("Jq", "Jq.exe\n"), "更新清单包含无效进程名："},
        {ManifestWith("files", 1), "更新清单缺少 files 数组"},
        {ManifestWith("files", QJsonArray{1}), "更新清单包含无效文件项"},
        {file({{"edition", "jq"}}), "更新清单包含无效文件项：jq/a.so"},
        {file({{"size", -1}}), "更新清单包含无效文件项：Jq/a.so"},
        {file({{"sha256", Hash + '\n'}}), "更新清单包含无效文件项：Jq/a.so"},
        {ManifestWith("files", QJsonArray{Entry(), Entry()}), "更新清单包含重复文件：Jq/a.so"},
    };
    for (const auto& c : cases)
        EXPECT_THAT(FailureOf([&] { ParseUpdateManifest(c.first); }), StartsWith(c.second));
}

TEST(UpdateManifest, RefusesPathsThatCouldLeaveTheirFolder)
{
    for (const char* path : {"", "/etc/x", "a/../../x", "..", "./a", "a//b", "a/", "a\\b", "C:x"})
        EXPECT_FALSE(IsSafeRelativePath(path)) << path;
    EXPECT_FALSE(IsSafeRelativePath(QString("..") + QChar::Null + "/x"));
    EXPECT_TRUE(IsSafeRelativePath("系统/..a/b..so"));
}

TEST(UpdateManifest, OrdersVersionsByNumber)
{
    EXPECT_GT(CompareUpdateVersions("2026.10.1.1", "2026.9.1.1"), 0);
    EXPECT_EQ(CompareUpdateVersions("2026.08.28.1", "2026.8.28.1"), 0);
    EXPECT_LT(CompareUpdateVersions("2026.10.1.1.1", "2026.9.1.1"), 0) << "five parts are a text";
}

TEST(ManifestSignature, PassesOnlyThePinnedSignersSignatureOverTheseBytes)
{
    const SampleSigner signer;
    const QByteArray manifest = "{\r\n}\n";
    const QByteArray signature = signer.sign(manifest);
    const QByteArray pin = signer.pin();
    const struct {
        QByteArray manifest, signature, pin;
        std::string failure;
    } cases[] = {
        {manifest, signature, pin.left(63), "升级器尚未配置可信签名证书，已停止联网升级"},
        {manifest, "", pin, "更新清单或签名为空"},
        {"{\n}\n", signature, pin, "更新清单签名无效（"},
        {manifest, signature.left(100), pin, "更新清单签名无效（"},
        {manifest, signer.sign(manifest, "-nocerts"), pin, "更新清单签名无效（"},
        {manifest, signer.sign(manifest, "-nodetach"), pin, "更新清单签名无效（"},
        {manifest, SampleSigner().sign(manifest), pin, "更新清单签名证书与安装包固定证书不一致"},
        {manifest, SampleSigner().sign(manifest, "-certfile " + signer.certificatePath()), pin,
         "更新清单签名证书与安装包固定证书不一致"},
    };
    for (const auto& c : cases)
        EXPECT_THAT(FailureOf([&] { VerifyManifestSignature(c.manifest, c.signature, c.pin); }),
                    StartsWith(c.failure));
    const QString grouped = QByteArray::fromHex(pin).toHex(':') + "\r\n";
    EXPECT_EQ(FailureOf([&] { VerifyManifestSignature(manifest, signature, grouped); }), "");
}

TEST(UpdaterSettings, UnsignedReleasesComeFromThisComputerOnly)
{
    const struct {
        const char* url;
        bool whenSigned, whenUnsigned;
    } cases[] = {
        {"HTTPS://sample.invalid/m", true, false},
        {"https://127.0.0.1:8443/m", true, true},
        {"http://LOCALHOST:81/m", false, true},
        {"file:///srv/m", false, true},
        {"http://127.0.0.1@sample.invalid/m", false, false},
        {"ftp://localhost/m", false, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(IsAllowedUpdateUrl(QUrl(c.url), false), c.whenSigned) << c.url;
        EXPECT_EQ(IsAllowedUpdateUrl(QUrl(c.url), true), c.whenUnsigned) << c.url;
    }
}

TEST(UpdaterSettings, SignatureLiesBesideTheManifest)
{
    EXPECT_EQ(SignatureUrlFor(QUrl("https://sample.invalid/a b/测/manifest.json?x=1#y")),
              QUrl("https://sample.invalid/a b/测/manifest.p7s"));
}

TEST(UpdaterSettings, SizesChangeUnitAtPowersOfTwo)
{
    EXPECT_EQ(FormatByteSize(1023), "1023 B");
    EXPECT_EQ(FormatByteSize(1048575), "1024.0 KB");
    EXPECT_EQ(FormatByteSize(1048576), "1.0 MB");
    EXPECT_EQ(FormatByteSize(qint64(5) << 30), "5.00 GB");
}

} // namespace
} // namespace Vantrel
