/*
 * Puts reference-counted elements on top of pugixml. An element consists of a Place, which is a
 * share in the document and a node within it, and walking through the tree makes a new element for
 * each step. Two elements may therefore stand for the same node, and a change through one shows
 * through the other. Parsing makes the first element of a document from a file; printing writes
 * any element with what is below it.
 */
#include "xml/QRTLightXml.h"

#include "system/QRTFileReplacement.h"

#include <cstdio>
#include <pugixml.hpp>
#include <string>
#include <utility>

struct QRTLightXmlElementItf::Place
{
    // A pugi node is a mere pointer into the document's memory, so it must not outlive this share.
    std::shared_ptr<pugi::xml_document> document;
    pugi::xml_node node;

    static QRTLightXmlElementItf* Make(const std::shared_ptr<pugi::xml_document>& document, pugi::xml_node node)
    {
        // An empty node gives null, which is how walks over children and siblings end and how a
        // failed parse shows.
        return node ? new QRTLightXmlElementItf(std::make_unique<Place>(document, node)) : nullptr;
    }
    Place(std::shared_ptr<pugi::xml_document> owner, pugi::xml_node place) : document(std::move(owner)), node(place) {}
};

namespace {

/// The next element from here on; comments and texts are passed over.
pugi::xml_node FindElement(pugi::xml_node node)
{
    while (node && node.type() != pugi::node_element)
        node = node.next_sibling();
    return node;
}

/// A comment or an element ends a text, and the next one goes on behind it.
bool IsText(pugi::xml_node node)
{
    return node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata;
}

bool IsWithin(pugi::xml_node node, pugi::xml_node ancestor)
{
    // The node itself counts as within. From a node of another document the walk runs out at the
    // top and gives false.
    while (node && node != ancestor)
        node = node.parent();
    return static_cast<bool>(node);
}

} // namespace

QRTLightXmlElementItf::QRTLightXmlElementItf(std::unique_ptr<Place> place) : _place(std::move(place)) {}

QRTLightXmlElementItf::~QRTLightXmlElementItf() = default;

QRTLightXmlElementItf* QRTLightXmlElementItf::Create(const QRTUnicodeString* name)
{
    const auto document = std::make_shared<pugi::xml_document>();
    return Place::Make(document, document->append_child(name ? name->ConvertToString().ConvertToChar() : ""));
}

void QRTLightXmlElementItf::GetName(QRTUnicodeString& name) const
{
    name = _place->node.name();
}

void QRTLightXmlElementItf::SetName(const QRTUnicodeString& name)
{
    _place->node.set_name(name.ConvertToString().ConvertToChar());
}

HRESULT QRTLightXmlElementItf::GetAttribute(const QRTUnicodeString& name, QRTUnicodeString& value) const
{
    const pugi::xml_attribute attribute = _place->node.attribute(name.ConvertToString().ConvertToChar());
    // The caller's value stays as it was when the attribute is absent.
    if (!attribute)
        return E_FAIL;
    value = attribute.value();
    return S_OK;
}

HRESULT QRTLightXmlElementItf::SetAttribute(const QRTUnicodeString& name, const QRTUnicodeString& value)
{
    const QRTString key = name.ConvertToString();
    pugi::xml_attribute attribute = _place->node.attribute(key.ConvertToChar());
    // An attribute that exists keeps its place and gets a new value; only a new one goes to the
    // end.
    if (!attribute)
        attribute = _place->node.append_attribute(key.ConvertToChar());
    return attribute.set_value(value.ConvertToString().ConvertToChar()) ? S_OK : E_FAIL;
}

HRESULT QRTLightXmlElementItf::AttachChild(QRTLightXmlElementItf* child)
{
    // An element put below itself would make a ring cut off from the document, so the walk goes up
    // from here and looks for the child.
    if (!child || IsWithin(_place->node, child->_place->node))
        return E_FAIL;
    Place& moved = *child->_place;
    const bool isNear = moved.document == _place->document;
    // pugixml moves nodes only within one document; from another one the whole branch is copied.
    const pugi::xml_node node = isNear ? _place->node.append_move(moved.node) : _place->node.append_copy(moved.node);
    if (!node)
        return E_FAIL;
    // The original leaves its old parent for the top level of its document instead of being
    // removed, which would free nodes that other elements may point to.
    if (!isNear)
        moved.document->append_move(moved.node); // who holds elements below it may go on
    // The child now stands for the node in this document and gives up its share in the old one. On
    // the failures above it is left unchanged.
    moved = Place(_place->document, node);
    return S_OK;
}

QRTLightXmlElementItf* QRTLightXmlElementItf::GetFirstChild() const
{
    return Place::Make(_place->document, FindElement(_place->node.first_child()));
}

QRTLightXmlElementItf* QRTLightXmlElementItf::GetNextSibling() const
{
    return Place::Make(_place->document, FindElement(_place->node.next_sibling()));
}

void QRTLightXmlElementItf::GetText(QRTUnicodeString& text) const
{
    std::string all;
    // Only direct children count: <a>x<b>y</b>z</a> gives "xz".
    for (const pugi::xml_node child : _place->node)
        if (IsText(child))
            all += child.value();
    text = all.c_str();
}

void QRTLightXmlElementItf::SetText(const QRTUnicodeString& text)
{
    pugi::xml_text first = _place->node.text();
    // Writes into the first text there is, or adds one if there is none. The loop then removes the
    // later ones: x<b/>z set to "n" becomes n<b/>.
    first.set(text.ConvertToString().ConvertToChar());
    // The step to the next node comes before the removal, as a removed node has no sibling to go
    // on to.
    for (pugi::xml_node next = first.data().next_sibling(); next;)
        if (const pugi::xml_node child = std::exchange(next, next.next_sibling()); IsText(child))
            _place->node.remove_child(child);
}

HRESULT QRTLightXmlParse(const QRTUnicodeString& path, QRTLightXmlElementItf*& root)
{
    root = nullptr;
    const auto document = std::make_shared<pugi::xml_document>();
    if (document->load_file(path.ConvertToString().ConvertToChar()))
        root = QRTLightXmlElementItf::Place::Make(document, document->document_element());
    return root ? S_OK : E_FAIL;
}

/// The old document stays until the new one is complete.
HRESULT QRTLightXmlPrint(const QRTLightXmlElementItf* root, const QRTUnicodeString& path)
{
    if (!root)
        return E_FAIL;
    QRTFileReplacement document(path.ConvertToString().ConvertToChar());
    std::FILE* const file = document.GetFile();
    if (!file)
        return E_FAIL;
    // Written by hand, because printing a node gives just that node, and the root passed in may be
    // any element of its document.
    std::fputs("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n", file);
    pugi::xml_writer_file writer(file);
    root->_place->node.print(writer, "  ");
    return document.Finish();
}
