import './FactsTable.css';

/** What is known of something, a line for each fact. The names differ from one another. */
export function FactsTable({ rows }: { rows: readonly (readonly [name: string, value: string])[] }) {
  return (
    <table className="vz-facts">
      <tbody>
        {rows.map(([name, value]) => (
          <tr key={name}>
            <th scope="row">{name}</th>
            <td>{value}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
