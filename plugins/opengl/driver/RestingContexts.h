#pragma once

#include <mutex>
#include <vector>

class QRTVisuContext;

namespace QRTInternal {

/// Contexts of supports that are gone, for the next ones: making one takes long, and what it holds on the card serves
/// many pictures.
class RestingContexts
{
public:
    static RestingContexts& Get();

    QRTVisuContext* Take(); ///< null: the machine has no OpenGL
    void GiveBack(QRTVisuContext* context);

private:
    std::mutex _mutex;
    std::vector<QRTVisuContext*> _contexts;
};

} // namespace QRTInternal
