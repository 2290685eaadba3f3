/*
 * Draws four chapter pictures as SVG fragments that hold no state and need a caller's `<svg>` of
 * 640 × 400 around them. Each one composes the shared shapes with fixed numbers and takes its
 * translated words from `useI18n`. What stands inside a `Card` is measured from that card's
 * corner, while hubs, cards and wires at the top level are measured from the sheet. Wire ends are
 * therefore worked out by hand and have to be changed along with the card they touch. SVG paints
 * in document order, so a later shape covers an earlier one.
 */
import {
  Bot,
  Building2,
  Check,
  CircleCheck,
  CornerDownRight,
  FileText,
  Folder,
  Image,
  Link,
  MessageSquareText,
  PencilLine,
  ScrollText,
  Sparkles,
  Star,
  Table,
  Target,
  UserRound,
  UsersRound,
} from 'lucide-react';
import { useI18n } from '@/framework/text/I18nProvider';
import { BotRow, Card, Glyph, Header, Hub, Label, Lines, Patch, Row, Tile, Wire } from './shapes';

export function OrganizationPicture() {
  const { t } = useI18n();
  // The hub's tile reaches 26 to each side of its centre, from x 294 to 346, and the wires end on
  // those edges. They start halfway up a card's inner edge: the upper left card gives x 48 + 176 =
  // 224 and y 64 + 104 / 2 = 116. Ending at y 190 and 210, 10 above and below the hub's centre,
  // keeps the upper and lower wires apart. Four tiles of 30 at steps of 38 run from 16 to 160,
  // which leaves the same margin of 16 on the right of a card 176 wide.
  return (
    <>
      <Hub x={320} y={200} icon={Building2} rings={[48, 84, 132]} />
      <Card x={48} y={64} w={176} h={104}>
        <Header w={176} icon={UsersRound} title={t('app.onboarding.pictures.people')} />
        {(['blue', 'amber', 'teal', 'rose'] as const).map((tone, index) => (
          <Tile key={tone} x={16 + 38 * index} y={59} size={30} icon={UserRound} tone={tone} />
        ))}
      </Card>
      <Card x={416} y={64} w={176} h={104}>
        <Header w={176} icon={Folder} title={t('app.onboarding.pictures.resources')} />
        {[FileText, Table, Image, Link].map((icon, index) => (
          <Tile key={icon.displayName} x={16 + 38 * index} y={59} size={30} icon={icon} />
        ))}
      </Card>
      <Card x={48} y={232} w={176} h={104}>
        <Header w={176} icon={ScrollText} title={t('app.onboarding.pictures.rules')} />
        <Glyph x={17} y={57} size={14} icon={Check} tone="success" />
        <Lines x={40} y={61} widths={[112]} />
        <Glyph x={17} y={77} size={14} icon={Check} tone="success" />
        <Lines x={40} y={81} widths={[80]} />
      </Card>
      <Card x={416} y={232} w={176} h={104}>
        <Header w={176} icon={Sparkles} title="AI" />
        <BotRow x={16} y={60} widths={[48, 100]} />
      </Card>
      <Wire from={[224, 116]} to={[294, 190]} />
      <Wire from={[416, 116]} to={[346, 190]} />
      <Wire from={[224, 284]} to={[294, 210]} />
      <Wire from={[416, 284]} to={[346, 210]} />
    </>
  );
}

export function ThreadsPicture() {
  const { t } = useI18n();
  // The wire joins the highlighted message to the head of the raised card. Its start is the middle
  // of the patch, 40 + 106 + 88 / 2 = 190, and its end is the middle of the header, 76 + 22 = 98.
  // The raised card's first row repeats the highlighted row's amber tone and name width of 44, so
  // both read as the same person; change them together.
  return (
    <>
      <Card x={48} y={40} w={284} h={320}>
        <Header w={284} icon={UsersRound} />
        <Row x={16} y={62} tone="blue" widths={[56, 168]} />
        <Patch x={8} y={106} w={268} h={88} tone="accent" />
        <Row x={16} y={116} tone="amber" widths={[44, 196, 132]} />
        <Glyph x={54} y={166} icon={MessageSquareText} tone="accent" />
        <Lines x={78} y={171} widths={[56]} tone="accent" />
        <Row x={16} y={212} tone="teal" widths={[64, 148]} />
        <Row x={16} y={264} tone="rose" widths={[48, 184]} />
      </Card>
      <Card x={388} y={76} w={204} h={248} raised>
        <Header w={204} icon={MessageSquareText} title={t('app.onboarding.sections.threads.label')} />
        <Row x={16} y={60} tone="amber" widths={[44, 124]} />
        <Row x={16} y={106} tone="blue" widths={[56, 96]} />
        <BotRow x={16} y={152} widths={[40, 116]} />
        <Patch x={54} y={190} w={134} h={40} />
        <Glyph x={64} y={202} icon={FileText} />
        <Lines x={88} y={207} widths={[60]} />
        <Glyph x={162} y={202} icon={CircleCheck} tone="success" />
      </Card>
      <Wire from={[332, 190]} to={[388, 98]} />
    </>
  );
}

export function FollowingPicture() {
  const { t } = useI18n();
  // The raised card ends at x 48 + 236 = 284 and so overlaps the large one, which starts at 232.
  // It has to come second to lie on top. The large card's rows start at 84, or 316 on the sheet,
  // to stay clear of it. Each star is centred on its row: a row at 60 has its middle at 60 + 14 =
  // 74, and a star of 16 at 66 has the same.
  return (
    <>
      <Card x={232} y={40} w={360} h={320}>
        <Header w={360} icon={UsersRound} />
        <Row x={84} y={68} tone="blue" widths={[56, 200, 140]} />
        <Row x={84} y={132} tone="rose" widths={[44, 168]} />
        <BotRow x={84} y={184} widths={[40, 212, 120]} />
        <Patch x={84} y={264} w={260} h={40} />
        <Lines x={100} y={281} widths={[72]} />
      </Card>
      <Card x={48} y={100} w={236} h={236} raised>
        <Header w={236} icon={Star} title={t('app.onboarding.sections.following.label')} />
        <Patch x={8} y={52} w={220} h={44} tone="accent" />
        <Row x={16} y={60} icon={UsersRound} tone="solid" widths={[72, 116]} />
        <Glyph x={24} y={106} icon={CornerDownRight} />
        <Lines x={54} y={113} widths={[88]} />
        <Row x={16} y={142} tone="teal" widths={[56, 104]} />
        <Row x={16} y={190} icon={UsersRound} widths={[80, 92]} />
        {[66, 108, 148, 196].map((y) => (
          <Glyph key={y} x={202} y={y} icon={Star} tone="accent" />
        ))}
      </Card>
    </>
  );
}

export function GroupMdPicture() {
  const { t } = useI18n();
  // Built inside the component because the titles need `t`. The titles also serve as React keys,
  // so the three have to differ in every language.
  const parts = [
    { icon: Target, title: t('app.onboarding.pictures.goals'), widths: [168, 120] },
    { icon: Folder, title: t('app.onboarding.pictures.resources'), widths: [140, 160] },
    { icon: ScrollText, title: t('app.onboarding.pictures.rules'), widths: [172, 96] },
  ];
  // The parts follow at steps of 84, at y 66, 150 and 234. The wires run from the left card
  // through the document to the two on the right. The first has both ends at y 200 and is
  // therefore straight; the others fan out from (440, 200) to the middles of their cards, 112 + 28
  // = 140 and 232 + 28 = 260.
  return (
    <>
      <Card x={200} y={40} w={240} h={320} raised>
        <Header w={240} icon={FileText} title="GROUP.md" />
        {parts.map(({ icon, title, widths }, index) => (
          <g key={title} transform={`translate(16 ${66 + 84 * index})`}>
            <Glyph x={0} y={0} icon={icon} />
            <Label x={24} y={8}>
              {title}
            </Label>
            <Lines x={24} y={30} widths={widths} />
          </g>
        ))}
      </Card>
      <Card x={48} y={172} w={96} h={56}>
        <Tile x={12} y={12} size={32} icon={UserRound} tone="amber" />
        <Glyph x={60} y={19} size={18} icon={PencilLine} tone="accent" />
      </Card>
      <Card x={496} y={112} w={96} h={56}>
        <Tile x={12} y={12} size={32} icon={UserRound} tone="teal" />
        <Glyph x={60} y={19} size={18} icon={CircleCheck} tone="success" />
      </Card>
      <Card x={496} y={232} w={96} h={56}>
        <Tile x={12} y={12} size={32} icon={Bot} tone="accent" />
        <Glyph x={60} y={19} size={18} icon={CircleCheck} tone="success" />
      </Card>
      <Wire from={[144, 200]} to={[200, 200]} />
      <Wire from={[440, 200]} to={[496, 140]} />
      <Wire from={[440, 200]} to={[496, 260]} />
    </>
  );
}
