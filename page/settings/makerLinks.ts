import { i18n } from '@/framework/text/i18n';

/** The maker's pages. They are settings of the build, and any of them may be missing. */
export function makerLinks() {
  const links = {
    website: import.meta.env.BUILD_MAKER_URL,
    about: i18n.getLocale() === 'zh-CN' ? import.meta.env.BUILD_ABOUT_URL_ZH_CN : import.meta.env.BUILD_ABOUT_URL_EN_US,
    feedback: import.meta.env.BUILD_FEEDBACK_URL,
    openSource: import.meta.env.BUILD_OPEN_SOURCE_URL,
    license: import.meta.env.BUILD_LICENSE_URL,
    android: import.meta.env.BUILD_ANDROID_RELEASES_URL,
    chrome: import.meta.env.BUILD_BROWSER_EXTENSION_URL,
    openclaw: import.meta.env.BUILD_OPENCLAW_PLUGIN_URL,
  };
  return links as Record<keyof typeof links, string | undefined>;
}
