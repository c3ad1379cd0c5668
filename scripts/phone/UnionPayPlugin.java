import android.content.BroadcastReceiver;
import android.content.Context;
import android.content.Intent;
import android.content.IntentFilter;
import android.content.pm.PackageManager;
import androidx.core.content.ContextCompat;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;

/**
 * Pays in the UnionPay app. Requires an activity that calls UnionPay's library. The operator must
 * write this activity: README.md describes how.
 */
@CapacitorPlugin(name = "UnionPay")
public class UnionPayPlugin extends Plugin {

    private BroadcastReceiver outcome;

    @PluginMethod
    public void isInstalled(PluginCall call) {
        call.resolve(new JSObject().put("installed", isInstalled()));
    }

    @PluginMethod
    public void pay(PluginCall call) {
        if (!isInstalled()) {
            call.reject("UnionPay is not installed");
            return;
        }
        stopWaiting();
        outcome = new BroadcastReceiver() {
            @Override
            public void onReceive(Context context, Intent result) {
                stopWaiting();
                call.resolve(new JSObject().put("pay_result", result.getStringExtra("pay_result")));
            }
        };
        // Not exported: otherwise, another app could report the order as paid.
        ContextCompat.registerReceiver(getContext(), outcome, new IntentFilter("unionpay_result"), ContextCompat.RECEIVER_NOT_EXPORTED);
        getActivity().startActivity(payment().putExtra("tn", call.getString("tn")));
    }

    @Override
    protected void handleOnDestroy() {
        stopWaiting();
    }

    private void stopWaiting() {
        if (outcome != null) getContext().unregisterReceiver(outcome);
        outcome = null;
    }

    private Intent payment() {
        return new Intent().setClassName(getContext(), "com.unionpay.uppayplugin.JARActivity");
    }

    private boolean isInstalled() {
        PackageManager phone = getContext().getPackageManager();
        try {
            phone.getPackageInfo("com.unionpay", 0);
            return payment().resolveActivityInfo(phone, 0) != null;
        } catch (PackageManager.NameNotFoundException missing) {
            return false;
        }
    }
}
