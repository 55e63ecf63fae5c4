#pragma once

#include "system/QRTEventSubscriber.h"
#include "system/QRTNotification.h"
#include "system/QRTString.h"

#include <memory>
#include <vector>

/// Has a name and a father, tells the father what happens, and can ask for its own end. Nobody owns anybody: when a
/// father ends, its children stay, without a father.
class QRTCommand : public QRTEventSubscriber
{
    QRTDeclareClass(QRTCommand, QRTEventSubscriber)
public:
    explicit QRTCommand(QRTCommand* father = nullptr, const QRTString& name = QRTString());
    QRTCommand(const QRTCommand&); ///< copies father and name
    QRTCommand& operator=(const QRTCommand&);
    ~QRTCommand() override;

    const QRTString& GetName() const { return _name; }
    QRTCommand* GetFather() const { return _father; }
    void SetFather(QRTCommand* father); ///< null: it has none; one of its own descendants is refused

    /// Delivers before it returns, with this command as the sender. A null target or notification does nothing.
    /// The target's analyses for this sender and the notification's class or a base of it take the notification;
    /// without any the target's AnalyseNotification is asked.
    void SendNotification(QRTCommand* to, QRTNotification* notification);

    /// Handles one sender's notifications of one class. Analyses may be added and stopped during a delivery, and end
    /// with either command.
    template <class T>
    void Analyse(QRTCommand* sender, const char* notification, void (T::*method)(QRTCommand*, QRTNotification*, void*),
                 void* data = nullptr)
    {
        AddAnalysis(sender, notification, static_cast<Analysis>(method), data);
    }
    void StopAnalysing(QRTCommand* sender, const char* notification = nullptr); ///< null: notifications of all classes

    /// Override it to hear what other commands tell. Answer 1 if nobody else needs it. This one tells the father.
    virtual int AnalyseNotification(QRTCommand* sender, QRTNotification* notification);
    virtual void* SendCommandSpecificObject(const char* name, QRTNotification* notification); ///< null

    /// Releases the creator's reference at the end of the loop's outermost turn, never inside the call that asks.
    /// Asked twice, done once; a command that ends earlier is forgotten.
    void RequestDelayedDestruction();

    static int IsCapture(); ///< as QRTRecord
    static int IsReplay();

private:
    friend class QRTApplication;
    using Analysis = void (QRTCommand::*)(QRTCommand* sender, QRTNotification* notification, void* data);
    struct Analyses;

    void AddAnalysis(QRTCommand* sender, const char* notification, Analysis method, void* data);
    int Receive(QRTCommand* sender, QRTNotification* notification);
    static bool EndDelayed(); // false: nobody had asked

    QRTCommand* _father = nullptr;
    std::vector<QRTCommand*> _children;
    QRTString _name;
    std::shared_ptr<Analyses> _analyses; // a delivery under way keeps them beyond the command
    bool _hasAskedForItsEnd = false;
};

void QRTCommandDeletion(QRTCommand* command); ///< RequestDelayedDestruction; null ignored

struct QRTCommandSelector
{
    /// Never null, never ends: foster father of commands that wait for their end.
    static QRTCommand* GetCommandSelectorInstance();
};
