/**
 * The contacts texts in Chinese, whose shape the English ones must match.
 */
export default {
  'empty.members': '当前组织还没有成员',
  'page.loadFailed': '通讯录加载失败',
  'page.title': '通讯录',
  'role.1': '管理员',
  'role.2': '创建者',
};
