#include "qvxcore/ThreadMutex.h"

#include "qvxcore/Throw.h"

namespace QVXCore {

void QVXThreadMutex::init()
{
    if (mutex_) QVX_THROW(QVXUnexpectedException, u"Mutex already initialized");
    mutex_.emplace();
}

void QVXThreadMutex::lock()
{
    if (!mutex_) QVX_THROW(QVXUnexpectedException, u"Mutex not initialized");
    mutex_->lock();
}

bool QVXThreadMutex::trylock()
{
    if (!mutex_) QVX_THROW(QVXUnexpectedException, u"Mutex not initialized");
    return mutex_->try_lock();
}

void QVXThreadMutex::unlock()
{
    if (!mutex_) QVX_THROW(QVXUnexpectedException, u"Mutex not initialized");
    mutex_->unlock();
}

}
