#include "qvx/package/EmbeddedFont.h"

#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

// A macro, because the exception contains the name of the calling function.
#define REQUIRE_IMPLEMENTATION() \
    if (!implementation_) QVX_THROW(QVXNullPointerException, u"No implementation provided")

void QVXEmbeddedFont::embed()
{
    REQUIRE_IMPLEMENTATION();
    implementation_->embed();
}

QVXInputStream* QVXEmbeddedFont::getInputStream()
{
    REQUIRE_IMPLEMENTATION();
    return implementation_->getInputStream();
}

const QVXString& QVXEmbeddedFont::getFaceName()
{
    REQUIRE_IMPLEMENTATION();
    return implementation_->getFaceName();
}

const QVXString& QVXEmbeddedFont::getLogfontName()
{
    REQUIRE_IMPLEMENTATION();
    return implementation_->getLogfontName();
}

int QVXEmbeddedFont::getRequest()
{
    REQUIRE_IMPLEMENTATION();
    return implementation_->getRequest();
}

int QVXEmbeddedFont::getPrivilege()
{
    REQUIRE_IMPLEMENTATION();
    return implementation_->getPrivilege();
}

int QVXEmbeddedFont::getCharacterCode()
{
    REQUIRE_IMPLEMENTATION();
    return implementation_->getCharacterCode();
}

}
