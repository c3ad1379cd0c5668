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
        // When the user returns to an app that Android has ended, the intent still contains the
        // link of the last start. Remove it, so that the link does not open again.
        boolean isReturn = savedInstanceState != null || (getIntent().getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0;
        if (isReturn) getIntent().setData(null);
        super.onCreate(savedInstanceState);
    }

    @Override
    protected void load() {
        // Call this before the plug-ins load, so that SystemBars can set the clock's colour.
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

    /**
     * Whether a request is for files of the phone or of other apps. The shell would serve them from
     * the app's own origin; after a hot update, "..%2F" also leads to them.
     */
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

    /**
     * Whether a URL belongs to the app. A foreign page in a frame could otherwise ask for a
     * password in the app's name.
     */
    private boolean isOurs(String url) {
        return url.startsWith(bridge.getScheme() + "://" + bridge.getHost() + "/");
    }

    private String signed(String message, String url) {
        if (isOurs(url)) return message;
        String host = Uri.parse(url).getHost();
        return (host == null ? "其他网页" : host) + "\n\n" + message;
    }

    /**
     * Whether the web view is too old. Reads Chrome's version from the user agent, because the
     * shell mistakes Huawei's own version number for it.
     */
    private boolean isOldWebView() {
        Matcher chrome = Pattern.compile("Chrome/(\\d+)").matcher(bridge.getWebView().getSettings().getUserAgentString());
        return chrome.find() && Integer.parseInt(chrome.group(1)) < bridge.getConfig().getMinWebViewVersion();
    }
}
