// Sets the paths of resources and content libraries while a package is written, because the manifest and the
// descriptors refer to these paths. The destructor restores the paths of the libraries. Resources still return theirs
// afterwards, but it has no effect on the next package that they are added to.
#pragma once

#include "qvx/package/Content.h"
#include "qvx/package/Resource.h"

#include <list>

namespace QVXToolkit {

class PackagePaths {
public:
    PackagePaths() = default;
    ~PackagePaths()
    {
        for (QVXResource* const resource : resources_)
            resource->endWriting();
        for (const Before& before : contents_)
            if (before.content) before.content->setHRef(before.href);
    }
    PackagePaths(const PackagePaths&) = delete;
    PackagePaths& operator=(const PackagePaths&) = delete;

    // A resource that several sections share needs only one path.
    bool has(const QVXResource& resource) const { return resources_.contains(&resource); }
    void assign(QVXResource& resource, const QVXCore::QVXString& path)
    {
        resources_.add(&resource, false);
        resource.beginWriting(path);
    }
    void assign(QVXContent& content, const QVXCore::QVXString& href)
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
