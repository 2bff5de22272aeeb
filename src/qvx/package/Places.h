// Sets the paths of resources and content libraries while a package is written, because the manifest and the
// descriptors refer to these paths. The destructor restores the paths of the libraries. Resources still return theirs
// afterwards, but it has no effect on the next package that they are added to.
#pragma once

#include "qvx/package/Content.h"
#include "qvx/package/Resource.h"

#include <list>

namespace QVXToolkit {

class Places {
public:
    Places() = default;
    ~Places()
    {
        for (QVXResource* const resource : resources_)
            resource->endWriting();
        for (const Before& before : contents_)
            if (before.content) before.content->setHRef(before.href);
    }
    Places(const Places&) = delete;
    Places& operator=(const Places&) = delete;

    // A resource that several sections share needs only one path.
    bool has(const QVXResource& resource) const { return resources_.contains(&resource); }
    void put(QVXResource& resource, const QVXCore::QVXString& path)
    {
        resources_.add(&resource, false);
        resource.lieAt(path);
    }
    void put(QVXContent& content, const QVXCore::QVXString& href)
    {
        Before& before = contents_.emplace_front();
        before.content.reset(&content);
        before.href = content.href();
        content.setHRef(href);
    }

private:
    struct Before {
        Held<QVXContent> content;
        QVXCore::QVXString href;
    };
    HeldList<QVXResource> resources_;
    std::list<Before> contents_; // in reverse order, so that the first href is restored last
};

}
