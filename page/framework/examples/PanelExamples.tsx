/*
 * Shows two ways of stacking pages inside a panel: a settings page that gets its route from
 * RoutePage, and a bare view queue that is driven through a ref. Settings describes its rows as
 * records and hands them to Sections, which draws them. A row's click pushes a page on the route,
 * and finishing that page pops it again. The switch row takes a detour through a short wait before
 * its new value counts.
 */
import { QrCode } from 'lucide-react';
import { useRef, useState } from 'react';
import { EmptyState } from '../controls/EmptyState';
import {
  ListItem,
  ListItemButton,
  ListItemButtonType,
  ListItemIcon,
  ListItemMuliteLine,
  ListItemSwitch,
  type ListItemSwitchContext,
  ListItemTip,
} from '../controls/ListItem';
import { Sections } from '../controls/Sections';
import { VZButton } from '../controls/VZButton';
import { Row, SectionRecord } from '../registry/sectionManager';
import { RoutePage } from '../viewQueue/RoutePage';
import type { RouteContext } from '../viewQueue/routeContext';
import { VZViewQueue } from '../viewQueue/VZViewQueue';
import { VZViewQueueHeader } from '../viewQueue/VZViewQueueHeader';
import type { ViewStack } from '../viewQueue/viewStack';
import { Sample, shortWait, useSay } from './Sample';

export function PanelExamples() {
  const say = useSay();
  // Filled by onContext below. Until then push and pop do nothing, thanks to the optional calls.
  // As a ref it can change without another render, and both read it only when they are called.
  const queue = useRef<ViewStack>(undefined);
  const pop = () => queue.current?.pop();
  const push = () =>
    queue.current?.push(
      <VZViewQueueHeader title={say('成员', 'Members')} onBack={pop} showFinishButton onFinished={pop} />,
    );

  return (
    <>
      <Sample title={say('设置面板', 'Settings panel')}>
        <div className="vz-examples__panel">
          <RoutePage title={say('群设置', 'Group settings')} render={(route) => <Settings route={route} />} />
        </div>
      </Sample>
      <Sample title={say('页面栈', 'View queue')}>
        <div className="vz-examples__panel">
          <VZViewQueue
            onContext={(stack) => {
              queue.current = stack;
            }}
          >
            <EmptyState
              title={say('底层页面', 'The base view')}
              action={<VZButton onClick={push}>{say('打开页面', 'Push a page')}</VZButton>}
            />
          </VZViewQueue>
        </div>
      </Sample>
    </>
  );
}

function Settings({ route }: { route: RouteContext }) {
  const say = useSay();
  const [muted, setMuted] = useState(false);

  // The switch shows muted, which changes only after the wait, while row.loading marks the time
  // between. The wait can't reject, so loading is sure to be reset; after a call that can fail,
  // the last line would be skipped.
  async function mute(checked: boolean, row: ListItemSwitchContext) {
    row.loading = true;
    await shortWait();
    setMuted(checked);
    row.loading = false;
  }

  // Gives a row its title and a click that opens a page under the same title. Spread into the
  // properties of several rows, also of the one for leaving the group, which therefore only opens
  // a page.
  const opening = (title: string) => ({
    title,
    onClick: () =>
      route.push(<ListItemTip tip={say('推入的页面', 'A pushed page')} />, {
        title,
        showFinishButton: true,
        onFinish: () => route.pop(),
      }),
  });

  // Made anew at each render, so that the switch gets the present value of muted and the texts
  // follow the language.
  const sections = [
    new SectionRecord({
      title: say('资料', 'Profile'),
      rows: [
        new Row({ cell: ListItem, properties: { ...opening(say('名称', 'Name')), subTitle: '春季画册 Spring' } }),
        new Row({
          cell: ListItemIcon,
          properties: { ...opening(say('二维码', 'QR code')), icon: <QrCode size={16} /> },
        }),
        new Row({
          cell: ListItemMuliteLine,
          properties: { title: say('公告', 'Notice'), subTitle: say('周五付印。', 'Prints on Friday.') },
        }),
      ],
    }),
    new SectionRecord({
      rows: [
        new Row({ cell: ListItemSwitch, properties: { title: say('免打扰', 'Mute'), checked: muted, onCheck: mute } }),
      ],
      subtitle: say('提到你时仍会提醒。', 'Mentions still reach you.'),
    }),
    new SectionRecord({
      rows: [
        new Row({
          cell: ListItemButton,
          properties: { ...opening(say('退出群聊', 'Leave group')), type: ListItemButtonType.warn },
        }),
      ],
    }),
  ];
  return <Sections sections={sections} />;
}
