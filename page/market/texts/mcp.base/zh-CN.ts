/** What every market shows: the way to its pages, and its failures. */
export default {
  menu: {
    title: '市场',
  },
  sidebar: {
    header: '市场',
    brandGlyph: '市',
    tagline: '让能力被发现和使用',
    footnote: '这里呈现可发现、可发布、可引用的资产。',
    mcp: '连接器',
    skills: '技能',
    experts: '专家',
    expertsBadge: '织轮',
    mine: '我的发布',
    review: '组织发布管理',
  },
  errors: {
    nameTaken: '此名称已被占用',
    forbidden: '无权操作该连接器',
    notFound: '连接器不存在或已被删除',
    invalidRequest: '请求参数不合法',
    unauthorized: '登录已过期，请重新登录',
    internal: '服务器繁忙，请稍后重试',
  },
  list: {
    error: {
      auth: '登录已失效，请重新登录后重试',
      forbidden: '你没有访问连接器市场的权限',
      network: '网络连接失败，请检查网络后重试',
      server: '服务暂时不可用，请稍后重试',
      notfound: '内容不存在或已被删除',
      unknown: '加载失败，请稍后重试',
    },
  },
};
