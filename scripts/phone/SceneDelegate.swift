import Capacitor
import UIKit
import WebKit

class SceneDelegate: UIResponder, UIWindowSceneDelegate {
    var window: UIWindow?

    func scene(_ scene: UIScene, willConnectTo session: UISceneSession, options connectionOptions: UIScene.ConnectionOptions) {
        guard let windowScene = scene as? UIWindowScene else { return }

        window = UIWindow(windowScene: windowScene)
        window?.rootViewController = AppViewController()
        window?.makeKeyAndVisible()

        SceneDelegateProxy.shared.scene(scene, willConnectTo: session, options: connectionOptions)

        // The plug-ins receive notifications only after the first page has appeared.
        let userActivities = connectionOptions.userActivities
        var observer: NSObjectProtocol?
        observer = NotificationCenter.default.addObserver(forName: .capacitorViewDidAppear, object: nil, queue: .main) { _ in
            if let observer { NotificationCenter.default.removeObserver(observer) }
            userActivities.forEach(tellWechat)
        }
    }

    func scene(_ scene: UIScene, openURLContexts URLContexts: Set<UIOpenURLContext>) {
        SceneDelegateProxy.shared.scene(scene, openURLContexts: URLContexts)
    }

    func scene(_ scene: UIScene, continue userActivity: NSUserActivity) {
        SceneDelegateProxy.shared.scene(scene, continue: userActivity)
        tellWechat(userActivity)
    }
}

/// Forwards the universal link through which WeChat returns to the app. The WeChat plug-in listens
/// for this notification.
private func tellWechat(_ userActivity: NSUserActivity) {
    NotificationCenter.default.post(name: Notification.Name("capacitorContinueUserActivity"), object: ["userActivity": userActivity])
}

class AppViewController: CAPBridgeViewController {
    override func capacitorDidLoad() {
        // Lets the user close a page by swiping from the edge.
        webView?.allowsBackForwardNavigationGestures = true
        // Do not store responses on disk, where they would remain readable after a sign-out.
        URLCache.shared.diskCapacity = 0

        let shell = webView?.navigationDelegate as! WebViewDelegationHandler
        let frameGuard = FrameGuard(shell)
        shell.contentController.removeScriptMessageHandler(forName: "bridge")
        shell.contentController.add(frameGuard, name: "bridge")
        webView?.uiDelegate = frameGuard
    }
}

/// Checks messages and dialogs before the shell handles them. Otherwise, a foreign page in a frame
/// could use the plug-ins, run scripts in the app and ask for a password in its name.
private class FrameGuard: WebViewDelegationHandler {
    private weak var shell: WebViewDelegationHandler?

    init(_ shell: WebViewDelegationHandler) {
        self.shell = shell
        super.init()
    }

    override func userContentController(_ userContentController: WKUserContentController, didReceive message: WKScriptMessage) {
        if message.frameInfo.isMainFrame {
            shell?.userContentController(userContentController, didReceive: message)
        }
    }

    override func webView(_ webView: WKWebView, runJavaScriptAlertPanelWithMessage message: String, initiatedByFrame frame: WKFrameInfo, completionHandler: @escaping () -> Void) {
        let text = signed(message, by: frame, in: webView)
        shell?.webView(webView, runJavaScriptAlertPanelWithMessage: text, initiatedByFrame: frame, completionHandler: completionHandler)
    }

    override func webView(_ webView: WKWebView, runJavaScriptConfirmPanelWithMessage message: String, initiatedByFrame frame: WKFrameInfo, completionHandler: @escaping (Bool) -> Void) {
        let text = signed(message, by: frame, in: webView)
        shell?.webView(webView, runJavaScriptConfirmPanelWithMessage: text, initiatedByFrame: frame, completionHandler: completionHandler)
    }

    override func webView(_ webView: WKWebView, runJavaScriptTextInputPanelWithPrompt prompt: String, defaultText: String?, initiatedByFrame frame: WKFrameInfo, completionHandler: @escaping (String?) -> Void) {
        if isOurs(frame, in: webView) {
            shell?.webView(webView, runJavaScriptTextInputPanelWithPrompt: prompt, defaultText: defaultText, initiatedByFrame: frame, completionHandler: completionHandler)
        } else {
            completionHandler(nil)
        }
    }

    private func isOurs(_ frame: WKFrameInfo, in webView: WKWebView) -> Bool {
        frame.securityOrigin.protocol == webView.url?.scheme && frame.securityOrigin.host == webView.url?.host
    }

    private func signed(_ message: String, by frame: WKFrameInfo, in webView: WKWebView) -> String {
        let host = frame.securityOrigin.host
        return isOurs(frame, in: webView) ? message : "\(host.isEmpty ? "其他网页" : host)\n\n\(message)"
    }
}
