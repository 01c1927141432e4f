#include "update/ManifestSignature.h"

#include "update/UpdateError.h"

#include <QRegularExpression>

#include <openssl/cms.h>
#include <openssl/err.h>
#include <openssl/x509.h>

#include <memory>

namespace Vantrel {
namespace {

struct Signer {
    bool verified = false;
    QString certificateSha256; // upper case; empty when it can't be computed
    unsigned long error = 0;
};

QString CertificateSha256(const X509* certificate)
{
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int length = 0;
    if (X509_digest(certificate, EVP_sha256(), digest, &length) != 1)
        return {};
    return QByteArray(reinterpret_cast<const char*>(digest), length).toHex().toUpper();
}

Signer VerifyDetached(const QByteArray& content, const QByteArray& signature)
{
    ERR_clear_error();
    const auto* der = reinterpret_cast<const unsigned char*>(signature.constData());
    const std::unique_ptr<CMS_ContentInfo, decltype(&CMS_ContentInfo_free)> message(
        d2i_CMS_ContentInfo(nullptr, &der, signature.size()), CMS_ContentInfo_free);
    if (!message)
        return {.error = ERR_get_error()};
    // A message with content of its own would vouch for that, not for the manifest.
    if (CMS_is_detached(message.get()) != 1)
        return {.error = ERR_PACK(ERR_LIB_CMS, 0, CMS_R_CONTENT_VERIFY_ERROR)};

    const std::unique_ptr<BIO, decltype(&BIO_free)> data(
        BIO_new_mem_buf(content.constData(), static_cast<int>(content.size())), BIO_free);
    if (CMS_verify(message.get(), nullptr, nullptr, data.get(), nullptr,
                   CMS_BINARY | CMS_NO_SIGNER_CERT_VERIFY) != 1)
        return {.error = ERR_get_error()};

    X509* certificate = nullptr;
    CMS_SignerInfo_get0_algs(sk_CMS_SignerInfo_value(CMS_get0_SignerInfos(message.get()), 0),
                             nullptr, &certificate, nullptr, nullptr);
    if (!certificate)
        return {.error = ERR_PACK(ERR_LIB_CMS, 0, CMS_R_SIGNER_CERTIFICATE_NOT_FOUND)};
    return {.verified = true, .certificateSha256 = CertificateSha256(certificate)};
}

} // namespace

void VerifyManifestSignature(const QByteArray& manifest, const QByteArray& signature,
                             const QString& pinnedHash)
{
    static const QRegularExpression sha256(QRegularExpression::anchoredPattern("[0-9A-F]{64}"));
    const QString pin = pinnedHash.trimmed().remove(' ').remove(':').toUpper();
    if (!sha256.match(pin).hasMatch())
        throw UpdateError("升级器尚未配置可信签名证书，已停止联网升级");
    if (manifest.isEmpty() || signature.isEmpty())
        throw UpdateError("更新清单或签名为空");

    const Signer signer = VerifyDetached(manifest, signature);
    if (!signer.verified)
        throw UpdateError(QString("更新清单签名无效（OpenSSL 错误 %1）").arg(signer.error));
    if (signer.certificateSha256 != pin)
        throw UpdateError("更新清单签名证书与安装包固定证书不一致");
}

} // namespace Vantrel
