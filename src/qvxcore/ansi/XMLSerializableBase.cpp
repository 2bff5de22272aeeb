#include "qvxcore/XMLSerializableBase.h"

#include "qvxcore/Throw.h"

namespace QVXCore {

QVXXMLNamespaceBase::QVXXMLNamespaceBase(const QVXString& prefix, const QVXString& uri) : prefix_(prefix), uri_(uri)
{
    if (prefix.empty() || uri.empty())
        QVX_THROW(QVXInvalidArgumentException, u"The full namespace definition must be provided.");
}

const QVXXMLNamespaceBase& QVXXMLSerializableBase::addNamespace(const QVXString&, const QVXString&)
{
    QVX_THROW(QVXNotImplementedException, u"This serializable entity does not support additional namespaces.");
}

}
