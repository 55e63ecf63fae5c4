#pragma once

#include "clipping/QRTVisContextFilter.h"
#include "clipping/l_QRTVisFilter.h"
#include "foundation/QRTRepWeakRef.h"

#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class QRTBaseUnknown;

/// Keeps its paths twice: as a tree of the model's objects, and as a tree of their reps, which walks follow. Both change in
/// place, between draw jobs.
class l_QRTVisContextFilter : public l_QRTVisFilter
{
public:
    l_QRTVisContextFilter(const QRTVisFilter* filter, QRTVisContextFilterStrategy* strategy, bool showsOnlyItsPaths);
    ~l_QRTVisContextFilter() override;

    HRESULT AddPath(const QRTPathElement* path, const QRTVisContextFilterValue& value);
    HRESULT RemovePath(const QRTPathElement* path);
    HRESULT IsPathVisible(const QRTPathElement* path) const;
    void Empty();
    void Initialize();

    void Push(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    int IsFiltered(QRTRep& rep, QRTRepRender& render) override;
    void FilterRepresentation(QRTRep& rep, QRTRepRender& render) override;
    void EndFilterRepresentation(QRTRep& rep, QRTRepRender& render) override;
    void Update() override; ///< looks again for reps that ended or moved
    HRESULT Publish(QRTVisPublisher& publisher) override;
    bool Concerns(const QRTRep& bag, const QRTRepRender& render) const override;

private:
    struct RepNode;
    struct Record // of a path
    {
        QRTRef<QRTPathElement> path;
        QRTVisContextFilterValue value;
        RepNode* node = nullptr; // where its reps end; null: not found yet
    };
    template <class Node, class Key>
    struct Tree
    {
        Node* parent = nullptr;
        unsigned order = 0; // among its siblings
        std::unordered_map<Key, std::unique_ptr<Node>> children;

        Node* Find(Key key) const
        {
            const auto found = children.find(key);
            return found == children.end() ? nullptr : found->second.get();
        }
        std::vector<const Node*> GetInOrder() const;
    };
    struct ModelNode : Tree<ModelNode, const QRTBaseUnknown*>
    {
        const QRTBaseUnknown* object = nullptr;
        std::unique_ptr<Record> record;
    };
    struct RepNode : Tree<RepNode, const QRTRep*>
    {
        const QRTRep* key = nullptr; // its address, which another rep may have taken since
        QRTRep_WR rep;
        Record* record = nullptr;

        bool IsValid() const;
    };
    struct Walk;
    class BeforeDraw;

    Walk* GetWalk(const QRTRepRender& render) const;
    template <class Node, class Key>
    Node& FindOrAdd(Node& parent, Key key);
    ModelNode* Find(const QRTPathElement& path) const;
    bool IsHeldBy(const QRTRep* rep) const;
    void Resolve(Record& record);
    void Unlink(Record& record);
    void Prune(RepNode* node);
    void Detach(RepNode& node, std::vector<Record*>& records);
    void CollectInvalid(RepNode& node, std::vector<RepNode*>& invalid);
    static void Publish(const RepNode& node, QRTVisPublisher& publisher);
    static void Publish(const ModelNode& node, QRTVisPublisher& publisher);

    const QRTVisFilter* const _filter; // whose letter it is, as bags know it
    const QRTRef<QRTVisContextFilterStrategy> _strategy;
    const bool _showsOnlyItsPaths;
    std::unique_ptr<ModelNode> _models;
    std::unique_ptr<RepNode> _reps;
    std::vector<Record*> _pending;
    QRTRef<BeforeDraw> _beforeDraw;
    unsigned _nodeCount = 0;
    std::unordered_map<const QRTRep*, int> _nodesOfReps; // at how many places each stands
};
