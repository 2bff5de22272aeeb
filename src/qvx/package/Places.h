// Where the things of a package lie while it is written. They are told, since manifest and descriptors name the places,
// and resources also say so later, to who asks. But nothing of it counts for the next package that they go into.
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
            resource->settle();
        for (const Before& before : contents_)
            if (before.content) before.content->setHRef(before.href);
    }
    Places(const Places&) = delete;
    Places& operator=(const Places&) = delete;

    // One that several sections have needs one place only.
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
    std::list<Before> contents_; // the last one first
};

}
