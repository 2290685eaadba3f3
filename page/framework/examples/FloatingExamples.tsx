/*
 * Shows what floats above a page: dialogs, a confirmation, menus, a hover card, a tooltip and
 * toasts. The main component holds only whether its dialog is open, and the smaller ones keep
 * their own state, so that they can be placed more than once. Both delete entries and the confirm
 * button end in the same question, and nothing here changes real data.
 */
import { Ellipsis, Pin, Reply, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { ContextMenus, type ContextMenusHandle } from '../controls/contextMenu/ContextMenus';
import { openMenuByKey } from '../controls/contextMenu/menuKeys';
import { beginDeed } from '../controls/deed';
import { Field } from '../controls/Field';
import { HoverCard } from '../controls/HoverCard';
import { MenuItem, MenuSeparator, MenuTitle } from '../controls/Menu';
import { MenuButton } from '../controls/MenuButton';
import { Tooltip } from '../controls/Tooltip';
import { toast } from '../controls/toast';
import { VZButton } from '../controls/VZButton';
import { VZInput } from '../controls/VZInput';
import { VZModal } from '../controls/VZModal';
import { vzConfirm } from '../controls/vzConfirm';
import { openSaveProgressModal } from '../download/saveProgressModal';
import { Line, Sample, shortWait, useSay } from './Sample';

export function FloatingExamples() {
  const say = useSay();
  const [editing, setEditing] = useState(false);
  // The cancel action, the OK button and the Enter key in the input all end here, and the typed
  // name is dropped.
  const close = () => setEditing(false);
  // The toasts and the group menu appear a second time inside the dialog, so that their stacking
  // over an open dialog can be tried too.
  return (
    <Sample title={say('对话框、菜单与通知', 'Dialogs, menus and toasts')}>
      <Line>
        <VZButton onClick={() => setEditing(true)}>{say('对话框', 'Modal')}</VZButton>
        <VZButton onClick={() => askToDelete(say)}>{say('确认', 'Confirm')}</VZButton>
        <VZButton onClick={showSaveProgress}>{say('保存文件', 'Save a file')}</VZButton>
        <GroupMenu />
        <ContextMenuButton />
        <Tooltip content={say('你不是管理员', 'You aren’t an administrator')}>
          <VZButton disabled>{say('提示', 'Tooltip')}</VZButton>
        </Tooltip>
        <SourceCard />
      </Line>
      <ToastButtons />
      <VZModal
        visible={editing}
        title={say('重命名群聊', 'Rename group')}
        onCancel={close}
        footerConfig={{ onOk: close, okText: say('重命名', 'Rename') }}
      >
        <div className="vz-examples__sample">
          <Field label={say('新名称', 'New name')}>
            <VZInput autoFocus onEnterPress={close} />
          </Field>
          <ToastButtons />
          <Line>
            <GroupMenu />
          </Line>
        </div>
      </VZModal>
    </Sample>
  );
}

function SourceCard() {
  const say = useSay();
  // The pin is held out here because two sides change it: the card through onPinnedChange, and the
  // button inside, which releases it. The trigger has to spread the attributes it is given, or the
  // card would have no hold on its button.
  const [isPinned, setPinned] = useState(false);
  return (
    <HoverCard
      label={say('来源', 'Source')}
      isPinned={isPinned}
      onPinnedChange={setPinned}
      preview={say('停留时显示摘要。', 'A glance while the pointer rests.')}
      trigger={(attributes) => <VZButton {...attributes}>{say('悬停卡片', 'Hover card')}</VZButton>}
    >
      <p>{say('点击后固定，并可以使用其中的按钮。', 'A click pins it, and its buttons can be used.')}</p>
      <VZButton size="sm" onClick={() => setPinned(false)}>
        {say('查看原文', 'Open original')}
      </VZButton>
    </HoverCard>
  );
}

/**
 * Takes say as a parameter because it runs in click handlers, where a hook can't be called.
 * Confirming only waits a moment, which stands for the work of a real deletion.
 */
function askToDelete(say: ReturnType<typeof useSay>) {
  vzConfirm({
    title: say('删除这个群聊？', 'Delete this group?'),
    content: say(
      '8名成员的消息和文件都会删除，无法恢复。',
      'Messages and files of all 8 members will be gone for good.',
    ),
    okText: say('删除群聊', 'Delete group'),
    okType: 'danger',
    onOk: shortWait,
  });
}

async function showSaveProgress() {
  // The true makes the dialog start without a percentage. The steps are then undefined, 60 and
  // 100, and done closes it 600 ms after the last one. With no cancel callback, the dialog's
  // button merely closes it, and done then does nothing.
  const progress = openSaveProgressModal('2026 春季画册 Spring catalogue, final.pdf', true);
  await shortWait();
  progress.setPercent(60);
  await shortWait();
  progress.done();
}

function ToastButtons() {
  const say = useSay();
  // An action inside a toast that itself raises another toast, so the two can be seen together.
  const restart = { label: say('重启', 'Restart'), onClick: () => toast.success(say('已重启', 'Restarted')) };
  // Pairs of label and handler. Without as const, TypeScript would widen each pair to an array of
  // either, and the destructuring below would no longer give a string and a function. The last
  // entry doesn't call toast directly: beginDeed returns a function, which is called at once.
  const toasts = [
    [say('成功', 'Success'), () => toast.success(say('文件已保存', 'File saved'))],
    [
      say('信息', 'Info'),
      () =>
        toast.info(say('新版本已就绪', 'A new version is ready'), {
          description: say('重启后生效', 'Restart to use it'),
          action: restart,
        }),
    ],
    [say('警告', 'Warning'), () => toast.warning(say('空间快满了', 'Storage is almost full'))],
    [say('失败', 'Error'), () => beginDeed('base.botDetail.remarkUpdateFailed')()],
  ] as const;
  // The label is also the React key, so the entries need different labels in both languages.
  return (
    <Line>
      {toasts.map(([label, show]) => (
        <VZButton key={label} onClick={show}>
          {label}
        </VZButton>
      ))}
    </Line>
  );
}

/**
 * Only the delete entry has a handler. The others are there for their looks: an icon, a trailing
 * key hint and the separator.
 */
function GroupMenu() {
  const say = useSay();
  return (
    <MenuButton icon={<Ellipsis />} label={say('菜单', 'Menu')}>
      <MenuTitle>{say('群聊', 'Group')}</MenuTitle>
      <MenuItem icon={<Reply />} trailing="R">
        {say('回复', 'Reply')}
      </MenuItem>
      <MenuItem icon={<Pin />}>{say('置顶', 'Pin')}</MenuItem>
      <MenuSeparator />
      <MenuItem icon={<Trash2 />} danger onClick={() => askToDelete(say)}>
        {say('删除', 'Delete')}
      </MenuItem>
    </MenuButton>
  );
}

function ContextMenuButton() {
  const say = useSay();
  // The menu is opened by a call with the event rather than by state, hence the ref. It is null
  // until the menus are mounted, which the optional call allows for.
  const menu = useRef<ContextMenusHandle>(null);
  // Becomes a submenu, with one entry checked and one not, so that both can be compared side by
  // side.
  const groups = [{ title: say('产品', 'Product'), checked: true }, { title: say('以后再说', 'Later') }];
  return (
    <>
      <VZButton onContextMenu={(event) => menu.current?.show(event)} onKeyDown={openMenuByKey}>
        {say('右键点我', 'Right-click me')}
      </VZButton>
      <ContextMenus
        ref={menu}
        menus={[
          { icon: <Reply />, title: say('回复', 'Reply') },
          { icon: <Pin />, title: say('移动到', 'Move to'), children: groups },
          { separator: true },
          { icon: <Trash2 />, title: say('删除', 'Delete'), danger: true, onClick: () => askToDelete(say) },
        ]}
      />
    </>
  );
}
