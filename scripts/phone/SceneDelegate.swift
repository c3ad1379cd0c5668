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

        // The plug-ins hear nothing before the first page is there.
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

/// WeChat comes back by a universal link, for which its plug-in waits under this name.
private func tellWechat(_ userActivity: NSUserActivity) {
    NotificationCenter.default.post(name: Notification.Name("capacitorContinueUserActivity"), object: ["userActivity": userActivity])
}

class AppViewController: CAPBridgeViewController {
    override func capacitorDidLoad() {
        // a swipe from the side closes the page
        webView?.allowsBackForwardNavigationGestures = true
        // the answers of the server would stay readable after a sign-out
        URLCache.shared.diskCapacity = 0

        let shell = webView?.navigationDelegate as! WebViewDelegationHandler
        shell.contentController.removeScriptMessageHandler(forName: "bridge")
        shell.contentController.add(MainFrameHandler(shell), name: "bridge")
    }
}

/// Hands the shell only what the app itself says: a page in a frame could use the plug-ins and run scripts in the app.
private class MainFrameHandler: NSObject, WKScriptMessageHandler {
    private weak var shell: WebViewDelegationHandler?

    init(_ shell: WebViewDelegationHandler) {
        self.shell = shell
    }

    func userContentController(_ userContentController: WKUserContentController, didReceive message: WKScriptMessage) {
        if message.frameInfo.isMainFrame {
            shell?.userContentController(userContentController, didReceive: message)
        }
    }
}
