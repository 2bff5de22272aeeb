// The navigation tree that viewers show beside a model: groups, block references and the entities in them.
#pragma once

#include "host/api/Database.h"
#include "host/api/Runtime.h"

struct Zq3dQvxEntityHeader;

class Zq3dQvxNavTreeNode : public ZqRxObject {
public:
    virtual const ZqString& name() const = 0;
    virtual const ZqArray<int>& keys() const = 0; // of the entity's segments in the model
    virtual int count() const = 0;                // entities and block references below
    virtual bool isGroup() const = 0;
    virtual const ZqArray<Zq3dQvxNavTreeNode*>& children() const = 0;
    virtual bool isBlockReference() const = 0;
};

class Zq3dQvxNavTreePublisher {
public:
    virtual ~Zq3dQvxNavTreePublisher() = default;
    virtual Zq3dQvxNavTreeNode* rootNode() = 0;
};

class Zq3dQvxPropNav : public Zq3dQvxNavTreePublisher {
public:
    struct Grouping {
        bool byLayer = true; // else by class
        bool byXref = false;
    };
    explicit Zq3dQvxPropNav(const Grouping& grouping);
    ~Zq3dQvxPropNav() override;

    Zq3dQvxNavTreeNode* rootNode() override;
    void addEntity(const Zq3dQvxEntityHeader& header); // ignores entities that draw nothing

private:
    struct Tree;
    const std::unique_ptr<Tree> tree_;
};
