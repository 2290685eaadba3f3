/*
 * Shows the controls that take input, in three samples: buttons, text fields and choices. Most
 * text fields keep their own text and need no state here, whereas the choices are controlled, each
 * by a value and a setter in the component that draws them. Nothing is submitted or kept, so
 * leaving the page resets it all.
 */
import { Ellipsis, Eye, Plus, SearchIcon, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Checkbox } from '../controls/Checkbox';
import { DateField } from '../controls/DateField';
import { Field } from '../controls/Field';
import { IconButton } from '../controls/IconButton';
import { IconClick } from '../controls/IconClick';
import { InputEdit } from '../controls/InputEdit';
import { NumberField } from '../controls/NumberField';
import { RadioGroup } from '../controls/RadioGroup';
import { Search } from '../controls/Search';
import { Switch } from '../controls/Switch';
import { VZButton } from '../controls/VZButton';
import { VZInput } from '../controls/VZInput';
import { VZTextArea } from '../controls/VZTextArea';
import { Line, Sample, useSay } from './Sample';

export function FormExamples() {
  return (
    <>
      <Buttons />
      <Fields />
      <Choices />
    </>
  );
}

function Buttons() {
  const say = useSay();
  // With as const the names stay literal types that fit the variant property. Without it they
  // would be plain strings and wouldn't compile against a property that takes certain names only.
  const variants = [
    ['primary', say('发送', 'Send')],
    ['secondary', say('取消', 'Cancel')],
    ['ghost', say('稍后', 'Later')],
    ['danger', say('删除', 'Delete')],
  ] as const;
  // Draws the four variants in one state. Called three times, it gives twelve buttons in which a
  // column is a variant and a row is plain, disabled or loading, so a new variant needs just one
  // more entry above.
  const row = (state: { disabled?: boolean; loading?: boolean }) => (
    <Line>
      {variants.map(([variant, label]) => (
        <VZButton key={variant} variant={variant} {...state}>
          {label}
        </VZButton>
      ))}
    </Line>
  );
  // The last line holds what doesn't fit that grid: sizes, icons and a ghost button that is also
  // marked as danger. Buttons that show an icon alone carry their name in label or title.
  return (
    <Sample title={say('按钮', 'Buttons')}>
      {row({})}
      {row({ disabled: true })}
      {row({ loading: true })}
      <Line>
        <VZButton variant="primary" size="lg">
          {say('大', 'Large')}
        </VZButton>
        <VZButton variant="primary" size="sm">
          {say('小', 'Small')}
        </VZButton>
        <VZButton icon={<Plus />}>{say('新建群聊', 'New group')}</VZButton>
        <IconButton variant="secondary" icon={<SearchIcon />} label={say('搜索', 'Search')} />
        <IconButton icon={<Ellipsis />} label={say('更多', 'More')} />
        <VZButton variant="ghost" danger icon={<Trash2 />}>
          {say('删除', 'Delete')}
        </VZButton>
        <IconClick icon="/emoji/0_0.png" title={say('表情', 'Emoji')} />
        <button type="button" className="vz-link">
          {say('链接', 'Link')}
        </button>
      </Line>
    </Sample>
  );
}

function Fields() {
  const say = useSay();
  // Decides the input's type below, so the same field changes between dots and text and keeps what
  // was typed.
  const [revealed, setRevealed] = useState(false);
  // The label stays the same in both states, and aria-pressed tells which one holds. Changing the
  // label as well would say it twice, and the two would contradict each other.
  const reveal = (
    <IconButton
      size="sm"
      keepFocus
      icon={<Eye />}
      label={say('显示密码', 'Show password')}
      aria-pressed={revealed}
      onClick={() => setRevealed(!revealed)}
    />
  );
  // The default values are only starting texts, and typing goes on without a render here. The
  // errors and hints are fixed: the phone number has 7 of the 11 digits of a Chinese mobile
  // number, hence four missing, and the message stays even when they are added. The description
  // starts with 15 characters against a maxCount of 20, so the limit is soon reached.
  return (
    <Sample title={say('输入', 'Fields')}>
      <div className="vz-examples__grid">
        <Field label={say('群名称', 'Group name')}>
          <VZInput defaultValue="春季画册 Spring" />
        </Field>
        <Field label={say('密码', 'Password')}>
          <VZInput type={revealed ? 'text' : 'password'} defaultValue="example" suffix={reveal} />
        </Field>
        <Field label={say('手机号', 'Phone')} error={say('还差4位数字。', 'Four digits are missing.')}>
          <VZInput defaultValue="138 0000" />
        </Field>
        <Field label={say('组织', 'Organization')} hint={say('由管理员设置。', 'Set by your administrator.')}>
          <VZInput defaultValue="Hewan Studio" disabled />
        </Field>
        <Field label={say('简介', 'Description')}>
          <InputEdit defaultValue="Print and paper" maxCount={20} />
        </Field>
        <Field label={say('备注', 'Note')}>
          <VZTextArea placeholder={say('只有你能看到', 'Only you see this')} />
        </Field>
      </div>
    </Sample>
  );
}

function Choices() {
  const say = useSay();
  // Shared by three controls, which therefore move together. The third shows the opposite: ticking
  // it passes true, which sets this to false and clears the other two.
  const [on, setOn] = useState(true);
  // Starts undefined, so the date field is first seen empty.
  const [day, setDay] = useState<Date>();
  // The type includes undefined so that the number field can also be without a value, which is
  // different from 0 and lies outside the range of 1 to 99.
  const [days, setDays] = useState<number | undefined>(7);
  // Has to equal the value of one of the options below, or no card would be shown as chosen.
  const [audience, setAudience] = useState('me');
  const [keyword, setKeyword] = useState('');
  return (
    <Sample title={say('选择', 'Choices')}>
      <div className="vz-examples__grid">
        <Checkbox checked={on} onChange={setOn}>
          {say('提到我时提醒', 'Notify when mentioned')}
        </Checkbox>
        <Switch checked={on} onChange={setOn}>
          {say('开机启动', 'Open at startup')}
        </Switch>
        <Checkbox checked={!on} onChange={(next) => setOn(!next)}>
          {say('全部消息', 'Every message')}
        </Checkbox>
        <Switch loading>{say('进行中', 'Busy')}</Switch>
        <Checkbox checked disabled>
          {say('停用', 'Disabled')}
        </Checkbox>
        <Switch disabled>{say('停用', 'Disabled')}</Switch>
      </div>
      <DateField label={say('开始日期', 'Start date')} value={day} onChange={setDay} />
      <Field label={say('间隔天数', 'Interval in days')}>
        <NumberField value={days} min={1} max={99} onChange={setDays} />
      </Field>
      <RadioGroup
        ariaLabel={say('可见范围', 'Audience')}
        cards
        options={[
          { value: 'me', label: say('仅自己', 'Only me'), note: say('其他人看不到', 'Nobody else sees it') },
          { value: 'all', label: say('我的组织', 'My organization') },
        ]}
        value={audience}
        onChange={setAudience}
      />
      <Search placeholder={say('搜索', 'Search')} value={keyword} onChange={setKeyword} />
    </Sample>
  );
}
