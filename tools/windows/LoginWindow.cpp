#include "app/frmConfWhoAmI0.h"
#include "app/frmConfWhoAmI1.h"
#include "app/frmMessage.h"
#include "tools/windows/AllWindows.h"

template <typename Form>
static void approve(Form &form) {
    form.AutoCtrlAuthenticate(&the<frmMessage>(), {}, {}, 0);
}

static const Windows windows{
    window<frmConfWhoAmI0>("frmConfWhoAmI0", [](frmConfWhoAmI0 &form) { form.ShowIt({}); }),
    window<frmConfWhoAmI0>("frmConfWhoAmI0.approval", approve<frmConfWhoAmI0>),
    window<frmConfWhoAmI1>("frmConfWhoAmI1", [](frmConfWhoAmI1 &form) { form.ShowIt({}); }),
    window<frmConfWhoAmI1>("frmConfWhoAmI1.approval", approve<frmConfWhoAmI1>),
};
