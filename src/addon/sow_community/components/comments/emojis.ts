/** Key of the emoji keyboard. `alt` is the text that is added to the comment. */
export interface Emoji {
  alt: string
}

export const emojis: Emoji[] = `
  😀😃😄😁😆😅🤣😂🙂🙃😉😊😇🥰😍🤩😘😗😚😙😋😛😜🤪😝🤑🤗🤭🤫🤔🤐🤨😐😑😶😏😒🙄😬🤥😌😔😪🤤😴😷🤒🤕🤢🤮🤧🥵🥶🥴😵🤯🤠🥳😎🤓🧐
  😕😟🙁😮😯😲😳🥺😦😧😨😰😥😢😭😱😖😣😞😓😩😫🥱😤😡😠🤬😈👿💀💩🤡👻👽🤖😺😸😹😻😼😽🙀😿😾🙈🙉🙊
  👋👌🤏🤞🤟🤘🤙👈👉👆👇👍👎✊👊🤛🤜👏🙌👐🤲🤝🙏💪👀👄💋💘💝💖💗💓💞💕💔🧡💛💚💙💜🤎🖤🤍💯💢💥💫💦💨💬💤
  🌹🌷🌸🌻🌈🌙🌞🌟⚡🔥🎉🎊🎁🎂🎈🏆🥇🎵🎶🍉🍓🍑🍒🍋🍰🍩🍦🍫🍭🍜🍣🍕🍔🍟🍗🍺🍻🥂🧋☕🍵🐶🐱🐰🐻🐼🐯🐷🐸🐵🐔🐧🐳🦋🚗🚀🛒💰
`
  .replace(/\s/g, '')
  .match(/./gu)!
  .map(alt => ({ alt }))
