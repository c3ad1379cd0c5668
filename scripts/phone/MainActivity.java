import android.webkit.WebResourceRequest;
import android.webkit.WebResourceResponse;
import android.webkit.WebView;
import androidx.activity.EdgeToEdge;
import com.getcapacitor.Bridge;
import com.getcapacitor.BridgeActivity;
import com.getcapacitor.BridgeWebViewClient;
import java.io.ByteArrayInputStream;
import java.util.Collections;
import java.util.regex.Matcher;
import java.util.regex.Pattern;

public class MainActivity extends BridgeActivity {

    @Override
    protected void load() {
        // before the plug-ins load: SystemBars then colours the clock
        EdgeToEdge.enable(this);
        registerPlugin(UnionPayPlugin.class);
        super.load();

        bridge.setWebViewClient(
            new BridgeWebViewClient(bridge) {
                @Override
                public WebResourceResponse shouldInterceptRequest(WebView view, WebResourceRequest request) {
                    return isOfThePhone(request) ? refused() : super.shouldInterceptRequest(view, request);
                }
            }
        );
        if (isOldWebView()) bridge.getWebView().loadUrl(bridge.getErrorUrl());
    }

    /** The shell would serve files of the phone and of other apps as pages of our own; after a hot update "..%2F" leads there, too. */
    private static boolean isOfThePhone(WebResourceRequest request) {
        String path = request.getUrl().getPath();
        return (
            path != null &&
            (path.contains(Bridge.CAPACITOR_FILE_START) || path.startsWith(Bridge.CAPACITOR_CONTENT_START) || path.contains("/../"))
        );
    }

    private static WebResourceResponse refused() {
        return new WebResourceResponse(
            "text/plain",
            "utf-8",
            403,
            "Forbidden",
            Collections.emptyMap(),
            new ByteArrayInputStream(new byte[0])
        );
    }

    /** The shell takes Huawei's own version number for the web view's; the name that it gives to servers tells Chrome's. */
    private boolean isOldWebView() {
        Matcher chrome = Pattern.compile("Chrome/(\\d+)").matcher(bridge.getWebView().getSettings().getUserAgentString());
        return chrome.find() && Integer.parseInt(chrome.group(1)) < bridge.getConfig().getMinWebViewVersion();
    }
}
