/*
 * Carries notifications between commands and ends commands later than they ask. SendNotification
 * enters the target's Receive, which tries the target's analyses and then AnalyseNotification; the
 * base version of that calls Receive of the father with the same sender, so a notification climbs
 * until a command takes it or no father is left. A command's father and that father's list of
 * children have to agree, which SetFather sees to. Commands that ask for their end wait in one
 * queue, which EndDelayed empties.
 */
#include "command/QRTCommand.h"

#include "command/QRTNotifierTransaction.h"
#include "command/QRTRecord.h"
#include "command/WalkedList.h"

#include <deque>
#include <string>

using namespace QRTInternal;

namespace {

/// Commands that have asked for their end, in order.
std::deque<QRTCommand*>& GetWaitingForTheirEnd()
{
    // Never destroyed, so that commands ending while the process exits can still take themselves
    // out.
    static auto& commands = *new std::deque<QRTCommand*>;
    return commands;
}

} // namespace

struct QRTCommand::Analyses
{
    struct Entry
    {
        QRTCommand* sender;
        std::weak_ptr<const void> senderLife;
        std::string notification;
        Analysis method;
        void* data;
    };
    WalkedList<Entry> list;
};

QRTCommand::QRTCommand(QRTCommand* father, const QRTString& name) : _name(name)
{
    SetFather(father);
}

QRTCommand::QRTCommand(const QRTCommand& other) : QRTEventSubscriber(other), _name(other._name)
{
    SetFather(other._father);
}

QRTCommand& QRTCommand::operator=(const QRTCommand& other)
{
    _name = other._name;
    SetFather(other._father);
    return *this;
}

QRTCommand::~QRTCommand()
{
    SetFather(nullptr);
    for (QRTCommand* child : _children)
        child->_father = nullptr;
    // A delivery under way may hold the list longer than this object lives, and its entries would
    // call methods of an ended command.
    if (_analyses)
        _analyses->list.Clear();
    if (_hasAskedForItsEnd)
        std::erase(GetWaitingForTheirEnd(), this);
}

void QRTCommand::SetFather(QRTCommand* father)
{
    // Refuses a circle, in which a climbing notification might never stop. With A father of B and
    // B of C, A.SetFather(C) meets C, B and then A, and leaves the old father in place.
    for (const QRTCommand* ancestor = father; ancestor; ancestor = ancestor->_father)
        if (ancestor == this)
            return;
    if (_father)
        std::erase(_father->_children, this);
    _father = father;
    if (_father)
        _father->_children.push_back(this);
}

void QRTCommand::SendNotification(QRTCommand* to, QRTNotification* notification)
{
    if (!to || !notification)
        return;
    const QRTNotifierTransaction transaction;
    to->Receive(this, notification);
}

int QRTCommand::Receive(QRTCommand* sender, QRTNotification* notification)
{
    bool isTaken = false;
    if (const std::shared_ptr<Analyses> analyses = _analyses)
        analyses->list.ForEach([&](const Analyses::Entry& analysis) {
            // The life tells an ended sender from a new command at the same address.
            if (analysis.sender != sender || analysis.senderLife.expired() ||
                !notification->IsAKindOf(analysis.notification.c_str()))
                return;
            isTaken = true;
            (this->*analysis.method)(sender, notification, analysis.data); // may end this command, and the list with it
        });
    // Once an analysis has run, this object may be gone; isTaken then ends the expression before
    // AnalyseNotification is called.
    return isTaken || AnalyseNotification(sender, notification);
}

int QRTCommand::AnalyseNotification(QRTCommand* sender, QRTNotification* notification)
{
    return _father ? _father->Receive(sender, notification) : 0;
}

void* QRTCommand::SendCommandSpecificObject(const char*, QRTNotification*)
{
    return nullptr;
}

void QRTCommand::AddAnalysis(QRTCommand* sender, const char* notification, Analysis method, void* data)
{
    if (!sender || !method)
        return;
    if (!_analyses)
        _analyses = std::make_shared<Analyses>();
    _analyses->list.RemoveIf([](const Analyses::Entry& analysis) { return analysis.senderLife.expired(); });
    _analyses->list.Add({sender, sender->GetLife(), notification ? notification : "", method, data});
}

void QRTCommand::StopAnalysing(QRTCommand* sender, const char* notification)
{
    if (_analyses)
        _analyses->list.RemoveIf([&](const Analyses::Entry& analysis) {
            return analysis.sender == sender && (!notification || analysis.notification == notification);
        });
}

void QRTCommand::RequestDelayedDestruction()
{
    if (_hasAskedForItsEnd)
        return;
    _hasAskedForItsEnd = true;
    GetWaitingForTheirEnd().push_back(this);
}

bool QRTCommand::EndDelayed()
{
    auto& commands = GetWaitingForTheirEnd();
    if (commands.empty())
        return false;
    while (!commands.empty()) {
        // Taken out first: the release may run the destructor, which erases the command from this
        // queue, and a pop afterwards would drop another one. Commands that ask meanwhile are
        // released by the same loop.
        QRTCommand* const command = commands.front();
        commands.pop_front();
        command->Release();
    }
    return true;
}

int QRTCommand::IsCapture()
{
    return QRTRecord::IsCapture();
}

int QRTCommand::IsReplay()
{
    return QRTRecord::IsReplay();
}

void QRTCommandDeletion(QRTCommand* command)
{
    if (command)
        command->RequestDelayedDestruction();
}

QRTCommand* QRTCommandSelector::GetCommandSelectorInstance()
{
    static QRTCommand* const selector = new QRTCommand(nullptr, "QRTCommandSelector");
    return selector;
}
