import android.content.Intent;
import android.net.Uri;
import android.os.Bundle;
import android.webkit.JsPromptResult;
import android.webkit.JsResult;
import android.webkit.WebResourceRequest;
import android.webkit.WebResourceResponse;
import android.webkit.WebView;
import androidx.activity.EdgeToEdge;
import com.getcapacitor.Bridge;
import com.getcapacitor.BridgeActivity;
import com.getcapacitor.BridgeWebChromeClient;
import com.getcapacitor.BridgeWebViewClient;
import java.io.ByteArrayInputStream;
import java.util.Collections;
import java.util.regex.Matcher;
import java.util.regex.Pattern;

public class MainActivity extends BridgeActivity {

    @Override
    protected void onCreate(Bundle savedInstanceState) {
        // Whoever comes back to an app that Android has ended would be led to the link of its last start once more.
        boolean isReturn = savedInstanceState != null || (getIntent().getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0;
        if (isReturn) getIntent().setData(null);
        super.onCreate(savedInstanceState);
    }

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
        bridge.getWebView().setWebChromeClient(
            new BridgeWebChromeClient(bridge) {
                @Override
                public boolean onJsAlert(WebView view, String url, String message, JsResult result) {
                    return super.onJsAlert(view, url, signed(message, url), result);
                }

                @Override
                public boolean onJsConfirm(WebView view, String url, String message, JsResult result) {
                    return super.onJsConfirm(view, url, signed(message, url), result);
                }

                @Override
                public boolean onJsPrompt(WebView view, String url, String message, String defaultValue, JsPromptResult result) {
                    if (isOurs(url)) return super.onJsPrompt(view, url, message, defaultValue, result);
                    result.cancel();
                    return true;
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

    /** A strange page in a frame could ask for a password in the app's name. */
    private boolean isOurs(String url) {
        return url.startsWith(bridge.getScheme() + "://" + bridge.getHost() + "/");
    }

    private String signed(String message, String url) {
        if (isOurs(url)) return message;
        String host = Uri.parse(url).getHost();
        return (host == null ? "其他网页" : host) + "\n\n" + message;
    }

    /** The shell takes Huawei's own version number for the web view's; the name that it gives to servers tells Chrome's. */
    private boolean isOldWebView() {
        Matcher chrome = Pattern.compile("Chrome/(\\d+)").matcher(bridge.getWebView().getSettings().getUserAgentString());
        return chrome.find() && Integer.parseInt(chrome.group(1)) < bridge.getConfig().getMinWebViewVersion();
    }
}
