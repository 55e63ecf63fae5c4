// Notifications that climb to who takes them, commands that ask for their own end, transactions, the recorder.
#include "command/QRTApplication.h"
#include "command/QRTCommand.h"
#include "command/QRTNotifierTransaction.h"
#include "command/QRTRecord.h"
#include "system/QRTRef.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <stdexcept>
#include <string>

namespace {

// All that the commands and notifications do is added here as words that each end in a space, so
// one string comparison checks both what happened and in which order. A test clears it between its
// steps.
std::string history;

class Pressed : public QRTNotification
{
    QRTDeclareClass(Pressed, QRTNotification)
public:
    ~Pressed() override { history += "~Pressed "; }
};

/// Writes down what it hears, and does what the test says.
class Editor : public QRTCommand
{
    QRTDeclareClass(Editor, QRTCommand)
public:
    using QRTCommand::QRTCommand;
    ~Editor() override { history += std::string("~") + GetName().ConvertToChar() + " "; }

    // Writes "receiver<sender ", so a climb shows up as one entry for each command that was asked.
    // With takes set, the base class is not called, and then neither analyses nor fathers hear of
    // the notification.
    int AnalyseNotification(QRTCommand* sender, QRTNotification* notification) override
    {
        history += std::string(GetName()) + "<" + sender->GetName().ConvertToChar() + " ";
        if (onAsked)
            onAsked();
        // The member is read after the hook has run, so this command has to outlive whatever
        // onAsked did, even a request for its own end and a whole turn.
        return takes || QRTCommand::AnalyseNotification(sender, notification);
    }
    // Writes ":" where AnalyseNotification writes "<", which tells an analysis from a plain
    // question. The data must be the address of a std::function<void()> that still lives at the
    // delivery.
    void OnPressed(QRTCommand* sender, QRTNotification*, void* data)
    {
        history += std::string(GetName()) + ":" + sender->GetName().ConvertToChar() + " ";
        if (data)
            (*static_cast<std::function<void()>*>(data))();
    }

    std::function<void()> onAsked;
    bool takes = false;
};

class Commands : public testing::Test
{
protected:
    void SetUp() override { history.clear(); }

    static void Turn() { QRTApplication::MainApplication()->ProcessEvents(); }
};

} // namespace

TEST_F(Commands, WhatNobodyTakesClimbsWithItsFirstSender)
{
    // Each command is the father of the next, so a notification that editor sends to viewer can
    // climb one step further, to host.
    Editor host(nullptr, "host"), viewer(&host, "viewer"), editor(&viewer, "editor");
    Pressed pressed;

    editor.SendNotification(&viewer, &pressed);
    EXPECT_EQ(history, "viewer<editor host<editor ");

    history.clear();
    // Only this analysis fits. The next one waits for viewer, which merely passes the notification
    // on, and the third for another type. The base type's name is enough to match a Pressed.
    host.Analyse(&editor, "QRTNotification", &Editor::OnPressed);
    host.Analyse(&viewer, "Pressed", &Editor::OnPressed);
    host.Analyse(&editor, "Released", &Editor::OnPressed);
    editor.SendNotification(&viewer, &pressed);
    EXPECT_EQ(history, "viewer<editor host:editor ") << "an analysis takes it: the host is not asked as well";

    history.clear();
    // History is not cleared between the three calls below, so the single entry also shows that a
    // missing receiver and a missing notification are ignored.
    viewer.takes = true;
    editor.SendNotification(&viewer, &pressed);
    editor.SendNotification(nullptr, &pressed);
    editor.SendNotification(&viewer, nullptr);
    EXPECT_EQ(history, "viewer<editor ");
}

TEST_F(Commands, AnalysesComeAndGoDuringADelivery)
{
    Editor host(nullptr, "host"), other(nullptr, "other");
    auto editor = QRTMake<Editor>(nullptr, "editor");
    const auto pressed = QRTMake<Pressed>();

    // Runs inside the first analysis. It removes both analyses of the editor, the running one
    // included, and adds a new one while the delivery is still going through them.
    std::function<void()> stopAll = [&] {
        host.StopAnalysing(editor.Get(), "Pressed");
        host.Analyse(editor.Get(), "Pressed", &Editor::OnPressed);
    };
    host.Analyse(editor.Get(), "Pressed", &Editor::OnPressed, &stopAll);
    host.Analyse(editor.Get(), "Pressed", &Editor::OnPressed);
    host.Analyse(&other, "Pressed", &Editor::OnPressed);
    editor->SendNotification(&host, pressed.Get());
    EXPECT_EQ(history, "host:editor ") << "the second one is stopped, the new one waits";
    // The new analysis has no data, so it does not call stopAll again. It adds exactly one entry
    // to the one already there.
    editor->SendNotification(&host, pressed.Get());
    EXPECT_EQ(history, "host:editor host:editor ");

    // The sender ends during its own delivery.
    std::function<void()> end = [&] { editor = nullptr; };
    // Without a type name this drops all analyses of the sender. The one that stopAll left would
    // otherwise write an entry of its own.
    host.StopAnalysing(editor.Get());
    host.Analyse(editor.Get(), "Pressed", &Editor::OnPressed, &end);
    host.Analyse(editor.Get(), "Pressed", &Editor::OnPressed);
    history.clear();
    // The callback gives up the only reference, so the editor dies inside its own
    // SendNotification. The second analysis must then be skipped, because its sender is gone.
    editor->SendNotification(&host, pressed.Get());
    EXPECT_EQ(history, "host:editor ~editor ");

    // The receiver ends in its own analysis.
    auto receiver = QRTMake<Editor>(nullptr, "receiver");
    std::function<void()> endReceiver = [&] { receiver = nullptr; };
    receiver->Analyse(&other, "Pressed", &Editor::OnPressed, &endReceiver);
    // Belongs to a receiver that the first analysis has already destroyed, so it must not be
    // called.
    receiver->Analyse(&other, "Pressed", &Editor::OnPressed);
    history.clear();
    other.SendNotification(receiver.Get(), pressed.Get());
    EXPECT_EQ(history, "receiver:other ~receiver ");
}

TEST_F(Commands, ChildrenOutliveTheirFather)
{
    auto father = QRTMake<Editor>(nullptr, "father");
    Editor child(father.Get(), "child"), copy(child);
    EXPECT_EQ(copy.GetFather(), father.Get());
    father->SetFather(&child); // would close a circle
    EXPECT_EQ(father->GetFather(), nullptr);
    // The children are not deleted with their father. They live on the stack, and only their
    // pointers to him are reset, the copy's too.
    father = nullptr;
    EXPECT_EQ(child.GetFather(), nullptr);
    EXPECT_EQ(copy.GetFather(), nullptr);

    auto* const foster = new Editor(&child, "foster");
    foster->SetFather(QRTCommandSelector::GetCommandSelectorInstance());
    QRTCommandDeletion(foster);
    QRTCommandDeletion(nullptr);
    // Cleared after the request and before the turn: had the command been deleted at once, its
    // entry would be lost here and the check below would fail.
    history.clear();
    Turn();
    EXPECT_EQ(history, "~foster ");
}

TEST_F(Commands, EndWithTheOutermostTurn)
{
    // Made with new and never deleted here, since the loop deletes both commands once they have
    // asked for it.
    auto* const editor = new Editor(nullptr, "editor");
    auto* const follower = new Editor(nullptr, "follower");
    Editor sender(nullptr, "sender");
    Pressed pressed;
    // Asks twice but may be deleted only once. The turn in here lies inside the delivery, the
    // posted call and the outer turn, so the editor must survive it and still write "alive".
    editor->onAsked = [=] {
        editor->RequestDelayedDestruction();
        editor->RequestDelayedDestruction();
        Turn();
        history += "alive ";
    };
    QRTApplication::MainApplication()->Post([&] {
        sender.SendNotification(editor, &pressed);
        Turn();
        history += "posted ";
    });
    Turn();
    EXPECT_EQ(history, "editor<sender alive posted ~editor ");

    // Without a loop around it, a delivery keeps its commands too.
    history.clear();
    follower->onAsked = [=] {
        follower->RequestDelayedDestruction();
        Turn();
        history += "alive ";
    };
    // No turn surrounds this call, so the one inside the handler is itself the outermost. The
    // running delivery alone keeps the follower until the next Turn.
    sender.SendNotification(follower, &pressed);
    Turn();
    EXPECT_EQ(history, "follower<sender alive ~follower ");

    // One that ends earlier is forgotten.
    Editor(nullptr, "early").RequestDelayedDestruction();
    // The temporary above is already destroyed, so this turn must not delete it a second time.
    Turn();
}

TEST_F(Commands, RequestsOfDestructorsFollowInTheSameTurn)
{
    // Its destructor runs while the loop is deleting and hands in a command and a notification.
    // One Turn has to release these late requests as well.
    struct Last : QRTCommand
    {
        ~Last() override
        {
            QRTCommandDeletion(new Editor(nullptr, "next"));
            QRTCleaner::DeleteOnTransactionEnd(new Pressed);
        }
    };
    QRTCommandDeletion(new Last);
    Turn();
    EXPECT_EQ(history, "~next ~Pressed ");
}

TEST_F(Commands, TransactionsReleaseAtTheOutermostEnd)
{
    struct Note : QRTNotification
    {
        explicit Note(const char* name, Note* next = nullptr) : name(name), next(next) {}
        ~Note() override
        {
            history += name;
            // Hands in the next note while the release is under way, so the list grows as it is
            // worked through. For most notes next is null, which is accepted.
            QRTCleaner::DeleteOnTransactionEnd(next);
        }
        const char* name;
        Note* next;
    };
    // Called with no transaction open. The nested levels below must still be counted correctly
    // afterwards.
    QRTNotifierTransactionMode(0);
    QRTCleaner::DeleteOnTransactionEnd(nullptr);
    // No transaction is open yet, so this note waits. It goes first when the outer one ends, since
    // the release keeps the order of handing in.
    QRTCleaner::DeleteOnTransactionEnd(new Note("before "));
    try {
        const QRTNotifierTransaction outer;
        QRTNotifierTransactionMode(-1);
        QRTCleaner::DeleteOnTransactionEnd(new Note("inside ", new Note("handed in late ")));
        // Ends the inner level only. Nothing is released while outer is still open.
        QRTNotifierTransactionMode(0);
        EXPECT_EQ(history, "");
        // Leaving the block destroys outer, so the release also happens when a handler throws.
        throw std::runtime_error("from a handler");
    } catch (const std::runtime_error&) {
    }
    EXPECT_EQ(history, "before inside handed in late ");

    history.clear();
    QRTCleaner::DeleteOnTransactionEnd(new Note("after "));
    EXPECT_EQ(history, "");
    Turn();
    EXPECT_EQ(history, "after ");

    // An input's notification outlives the turns and deliveries of its handler.
    history.clear();
    QRTApplication::MainApplication()->Post([] {
        // Handed in during the outer turn. The inner turn releases only the note of its own posted
        // call, and the empty transaction releases nothing, so "input " comes after "handled ".
        QRTCleaner::DeleteOnTransactionEnd(new Note("input "));
        QRTApplication::MainApplication()->Post([] { QRTCleaner::DeleteOnTransactionEnd(new Note("in the dialog ")); });
        Turn();
        {
            const QRTNotifierTransaction delivery;
        }
        history += "handled ";
    });
    Turn();
    EXPECT_EQ(history, "in the dialog handled input ");
}

TEST_F(Commands, TheRecorderRemembersLevels)
{
    // A level nobody has set reads as the largest int here, while the call with a pointer answers
    // S_FALSE and leaves the 5 as it was. Both checks must come before the level is set.
    EXPECT_EQ(QRTRecord::GetMain()->GetSoftwareRecordLevel("IADRecordLevel"), std::numeric_limits<int>::max());
    int level = 5;
    EXPECT_EQ(QRTRecord::GetSoftwareRecordLevel("IADRecordLevel", &level), S_FALSE);
    EXPECT_EQ(level, 5);
    EXPECT_EQ(QRTRecord::SetSoftwareRecordLevel("IADRecordLevel", 3), S_OK);
    EXPECT_EQ(QRTRecord::GetSoftwareRecordLevel("IADRecordLevel", &level), S_OK);
    EXPECT_EQ(level, 3);

    EXPECT_STREQ(QRTRecord::GetInputFolder(), "");
    QRTRecord::SetFolders("/replay", nullptr);
    // The pointer is kept across the next SetFolders, so the old text has to stay readable after
    // the folder has been reset.
    const char* const folder = QRTRecord::GetInputFolder();
    QRTRecord::SetFolders(nullptr, nullptr);
    EXPECT_STREQ(folder, "/replay");
    EXPECT_STREQ(QRTRecord::GetInputFolder(), "");

    QRTRecord::SetState(0, 7, 2);
    EXPECT_EQ(QRTCommand::IsReplay(), 1);
    EXPECT_EQ(QRTCommand::IsCapture(), 0);
    EXPECT_EQ(QRTRecord::RecordMod(), 2);
    // The state is shared by the whole program, so it is put back for the tests that follow.
    QRTRecord::SetState(0, 0);
}
