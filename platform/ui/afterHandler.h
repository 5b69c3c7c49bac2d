// A widget tells its handlers something and then goes on: also when one fails, or people could not try it
// again, but not when one has deleted the widget.
#pragma once
#include <QPointer>
#include <QScopeGuard>

namespace ui {

template <typename Object, typename Steps>
[[nodiscard]] auto afterHandler(Object *object, const Steps &steps) {
    return qScopeGuard([alive = QPointer<Object>(object), steps] {
        if (alive)
            steps();
    });
}

} // namespace ui
