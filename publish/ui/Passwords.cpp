#include "publish/ui/Dialogs.h"
#include "publish/ui/Form.h"

namespace publishui {

bool password(ZqApHostDialogQVXPasswordParams& params)
{
    Form form;
    form.password(u"Password of the package", params.qvxPwd);
    return form && !params.qvxPwd.empty();
}

bool confirmPassword(ZqApHostDialogQVXPasswordParams& params)
{
    Form form;
    form.repeatPassword(params.qvxPwd);
    return bool(form);
}

}
