// Plain JavaScript, because scripts/makeEmoji.js draws the pictures from these tables.

/** The picture of the emoji at position i is "0_<i>", so new ones go to the end. */
export const UNICODE_EMOJIS = [
  '😀 😃 😄 😁 😆 😅 😂 🤣 🥲 ☺️ 😊 😇 🙂 🙃 😉 😌 😍 🥰 😘',
  '😗 😙 😚 😋 😛 😝 😜 🤪 🤨 🧐 🤓 😎 🥸 🤩 🥳 😏 😒 😞 😔',
  '😟 😕 🙁 ☹️ 😣 😖 😫 😩 🥺 😢 😭 😤 😠 😡 🤬 🤯 😳 🥵 🥶',
  '😱 😨 😰 😥 😓 🤗 🤔 🤭 🤫 🤥 😶 😐 😑 😬 🙄 😯 😦 😧 😮',
  '😲 🥱 😴 🤤 😪 😵 🤐 🥴 🤢 🤮 🤧 😷 🤒 🤕 🤑 🤠 😈 👿 👹',
  '👺 🤡 💩 👻 💀 ☠️ 👽 👾 🤖 🎃 😺 😸 😹 😻 😼 😽 🙀 😿 😾',
  '👋 🤚 🖐 ✋ 🖖 👌 🤌 🤏 ✌️ 🤞 🤟 🤘 🤙 👈 👉 👆 🖕 👇 ☝️',
  '👍 👎 ✊ 👊 🤛 🤜 👏 🙌 👐 🤲 🤝 🙏 ✍️ 💪 🦾 🦶 👂 👃 💋',
]
  .flatMap((row) => row.split(' '))
  .map((key, position) => ({ key, baseId: `0_${position}` }));

/** These serve until the service's manifest is known. */
export const BUILTIN_CUSTOM_EMOJIS = [
  { key: '[使命必达]', baseId: 'custom_mission' },
  { key: '[崇尚行动]', baseId: 'custom_action' },
  { key: '[有品位]', baseId: 'custom_taste' },
  { key: '[尚方宝剑]', baseId: 'custom_shangfang' },
];
