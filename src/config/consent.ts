/**
 * Version of the text in `privacyPrompt`. Increase it with each new text, so that members are asked
 * again. The version has a file of its own, because every start of the app reads it, but rarely
 * needs the text.
 */
export const promptVersion = '1'
