/** What people type and paste between their sentences. Nothing in it is a mark. */
export const TYPED_TEXTS = [
  ...[
    'rm *old* *tmp*',
    "find . -name '*test*'",
    'kill -9 `pgrep node`',
    'FILE=`date +%F`.log',
    'git add *a*',
    'grep "a\\|b" *.log',
  ],
  ...['**/node_modules/**', '*.js, *.ts', '/etc/*.conf 和 /opt/*.conf', 'src/__tests__/a_b.ts', '__init__.py'],
  ...['C:\\_tmp', '\\\\nas\\_公共\\*.docx', '^\\d+\\.\\d+\\*$', '¯\\_(ツ)_/¯', '{"a": "*b*", "c": "_d_"}'],
  ...['log(`hi`)', 'SELECT `id` FROM `users`', 'count(*), sum(*)', 'int *a = *b;', '// returns `a` or *b*'],
  ...['2*3*4, 2**8 or 3**8', '> 90%', '>= 3 people', '+ 1', '- 5', '2024. 5. 1.', '01. Intro\n02. End', '* optional'],
  ...['138****1234', '李**、王**、张**', '带*的必填，带*的选填', '(*^_^*) >_<', 'f**k', '#话题# #1', '# of people: 5'],
  ...['好消息~~项目过审了~~', '~~下班啦~~', '好的\n~~~', '9点~~11点，14点~~16点', '生日快乐！~~天天开心~~', 'HEAD~~'],
  ...['a &lt; b &copy;', '<br>换行', 'List<String> a', 'Li <li@a.io>', '[链接](见附件)', 'steps[i](event)'],
  ...['[Plan]: https://a.io', '[Li]: ok\n[Wu]: ok', 'See [^a]', 'Regards\n--\nLi', 'Result\n======\nok'],
  ...['# 关闭防火墙\nufw disable', 'DB=a\n# 缓存\nREDIS=b', '# install\n# all\nnpm i', '>>> import os'],
  ...['_my_bot_', '_(:з」∠)_', '# 清理\n*.tmp'],
  'services:\n  web:\n    # 静态文件\n    ports:\n      - a_b:80',
];
