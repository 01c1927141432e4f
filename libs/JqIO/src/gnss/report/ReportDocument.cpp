#include "gnss/report/ReportDocument.h"

#include "gnss/report/ReportText.h"

#include <vector>

namespace JqIO::Gnss {
namespace {

constexpr char Head[] =
    R"(<!doctype html><html lang="zh-CN"><head><meta charset="utf-8">)"
    R"(<meta name="viewport" content="width=device-width,initial-scale=1">)"
    R"(<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; )"
    R"(style-src 'unsafe-inline'; script-src 'unsafe-inline'; base-uri 'none'; )"
    R"(form-action 'none'">)";

constexpr char StyleSheet[] = R"css(
*{box-sizing:border-box}
body{font:13px 'Microsoft YaHei',sans-serif;margin:0;color:#303a40;background:#fff}
#report-directory{position:fixed;left:0;top:0;bottom:0;width:256px;overflow-y:auto;
  padding:16px 12px;background:#f5f7f8;border-right:1px solid #dce3e6}
#report-directory .directory-panel>summary{font-size:15px;font-weight:600;padding:8px;color:#263f45}
#report-directory ul{list-style:none;margin:0;padding:0}
#report-directory ul ul{padding-left:14px;border-left:1px solid #dce3e6;margin-left:8px}
#report-directory ul{counter-reset:directory-section}
#report-directory li{counter-increment:directory-section}
#report-directory a::before{content:counters(directory-section,".") " ";white-space:nowrap}
#report-directory li{margin:3px 0}
#report-directory summary{cursor:pointer;color:#68777e}
#report-directory a{display:inline-block;max-width:100%;padding:7px 8px;color:#384a52;
  text-decoration:none;line-height:1.6;overflow-wrap:anywhere;vertical-align:top;border-radius:3px}
#report-directory summary a{max-width:calc(100% - 20px)}
#report-directory a:hover{background:#e6edef}
#report-directory a[aria-current]{background:#dcebee;color:#185c66;font-weight:600}
#report-directory a:focus-visible,summary:focus-visible{outline:2px solid #438087;
  outline-offset:1px}
#report-content{margin-left:256px;padding:24px 28px 48px;min-width:0}
#report-content{counter-reset:chapter section subsection paragraph subparagraph}
#report-content h2{counter-increment:chapter;
  counter-set:section 0 subsection 0 paragraph 0 subparagraph 0}
#report-content h3{counter-increment:section;counter-set:subsection 0 paragraph 0 subparagraph 0}
#report-content h4{counter-increment:subsection;counter-set:paragraph 0 subparagraph 0}
#report-content h5{counter-increment:paragraph;counter-set:subparagraph 0}
#report-content h6{counter-increment:subparagraph}
#report-content h2::before{content:counter(chapter) " "}
#report-content h3::before{content:counter(chapter) "." counter(section) " "}
#report-content h4::before{
  content:counter(chapter) "." counter(section) "." counter(subsection) " "}
#report-content h5::before{
  content:counter(chapter) "." counter(section) "." counter(subsection) "." counter(paragraph) " "}
#report-content h6::before{
  content:counter(chapter) "." counter(section) "." counter(subsection) "."
  counter(paragraph) "." counter(subparagraph) " "}
h1{font-size:25px;color:#263f45;text-align:center;margin:8px 0 28px}
h2{font-size:18px;border-bottom:2px solid #438087;padding-bottom:8px;margin-top:30px}
h3{font-size:15px;margin-top:24px}
h4{font-size:14px;margin-top:20px}
p{line-height:1.6}
.section-anchor{display:block;scroll-margin-top:12px}
.report-table{width:100%;overflow-x:auto;margin:12px 0 20px}
table{border-collapse:collapse;width:100%;font-variant-numeric:tabular-nums}
th,td{border:1px solid #c9d1d5;padding:6px;text-align:center;vertical-align:middle;
  white-space:nowrap}
th{background:#edf1f3;font-weight:600}
tr:nth-child(even){background:#fafbfc}
.note{color:#59676e}
a{color:#236d76}
img{max-width:100%;height:auto}
main li{margin:5px 0}
.network-image{display:block;width:100%;height:auto}
@media (max-width:1000px){
  #report-directory{width:220px}
  #report-content{margin-left:220px;padding:18px}
}
@media (max-width:640px){
  #report-directory{position:sticky;width:100%;max-height:45vh;padding:4px 10px;z-index:2;
    border-right:0;border-bottom:1px solid #dce3e6}
  #report-content{margin-left:0;padding:16px}
  h1{font-size:21px}
  .section-anchor{scroll-margin-top:64px}
}
@media print{
  #report-directory{display:none}
  #report-content{margin:0;padding:0}
  body{font-size:10px}
  .report-table{overflow:visible}
  th,td{padding:4px 3px}
  th,td.long{white-space:normal;overflow-wrap:break-word;word-break:keep-all}
  td.long span{white-space:nowrap}
  thead{display:table-header-group}
  tr,img,h2,h3,h4{break-inside:avoid}
  /* Keeps a heading with the first rows below it, which break-after doesn't do in every browser. */
  h2::after,h3::after,h4::after{content:"";display:block;height:110px;margin-bottom:-110px}
  h3::after{height:170px;margin-bottom:-170px}
  h2::after{height:300px;margin-bottom:-300px}
  a{color:inherit;text-decoration:none}
}
)css";

// Marks the section that is being read, and folds the directory away on narrow screens.
constexpr char DirectoryScript[] = R"js((() => {
  const nav = document.getElementById('report-directory');
  const panel = nav.querySelector('.directory-panel');
  const links = [...nav.querySelectorAll('a[href]')];
  const sections = links.map(link => document.getElementById(link.hash.slice(1)));
  const narrow = matchMedia('(max-width:640px)');
  const fold = () => { panel.open = !narrow.matches; };
  const mark = index => links.forEach((link, i) => {
    if (i === index) link.setAttribute('aria-current', 'location');
    else link.removeAttribute('aria-current');
  });
  let scheduled = false;
  const track = () => {
    scheduled = false;
    let index = sections.length - 1;
    while (index > 0 && sections[index].getBoundingClientRect().top > 80) --index;
    mark(index);
  };
  narrow.addEventListener('change', fold);
  nav.addEventListener('click', event => {
    const link = event.target.closest('a');
    if (!link) return;
    mark(links.indexOf(link));
    if (narrow.matches) panel.open = false;
  });
  addEventListener('scroll', () => {
    if (scheduled) return;
    scheduled = true;
    requestAnimationFrame(track);
  }, {passive: true});
  fold();
  track();
})();)js";

struct DirectoryEntry {
    int level = 2;
    std::string anchor;
    std::string_view html;
};

struct MarkedBody {
    std::string html;
    std::vector<DirectoryEntry> headings;
};

/// `tag` is the rest of the body from a "<" on.
bool OpensHeading(std::string_view tag)
{
    return tag.size() > 3 && tag[1] == 'h' && tag[2] >= '2' && tag[2] <= '6' && tag[3] == '>';
}

/// Gives each heading an anchor and each table its block, in one pass.
MarkedBody MarkBody(std::string_view body)
{
    constexpr std::string_view tableEnd = "</table>";
    MarkedBody marked;
    marked.html.reserve(body.size() + 16384);
    std::size_t copied = 0;
    const auto insert = [&](std::size_t at, std::string_view html) {
        marked.html.append(body.substr(copied, at - copied)).append(html);
        copied = at;
    };
    for (auto at = body.find('<'); at != body.npos; at = body.find('<', at + 1)) {
        const std::string_view tag = body.substr(at);
        if (tag.starts_with("<table")) {
            insert(at, R"(<div class="report-table">)");
        } else if (tag.starts_with(tableEnd)) {
            insert(at + tableEnd.size(), "</div>");
        } else if (OpensHeading(tag)) {
            const auto end = tag.find(std::string("</h") + tag[2] + '>');
            if (end == tag.npos)
                continue;
            const auto anchor = "report-section-" + std::to_string(marked.headings.size() + 1);
            insert(at, R"(<a class="section-anchor" id=")" + anchor + R"("></a>)");
            marked.headings.push_back({tag[2] - '0', anchor, tag.substr(4, end - 4)});
        }
    }
    insert(body.size(), "");
    return marked;
}

/// The list of the headings from `next` on that have its level, each with those below it.
std::string BuildReportDirectory(const std::vector<DirectoryEntry>& headings, std::size_t& next)
{
    const int level = headings[next].level;
    std::string html = "<ul>";
    while (next < headings.size() && headings[next].level == level) {
        const DirectoryEntry& heading = headings[next++];
        const auto link =
            "<a href=\"#" + heading.anchor + "\">" + std::string(heading.html) + "</a>";
        if (next < headings.size() && headings[next].level > level) {
            html += "<li><details open><summary>" + link + "</summary>" +
                    BuildReportDirectory(headings, next) + "</details></li>";
        } else {
            html += "<li>" + link + "</li>";
        }
    }
    return html + "</ul>";
}

} // namespace

std::string WrapReportDocument(std::string_view title, std::string_view body)
{
    const MarkedBody marked = MarkBody(body);
    std::string html = Head;
    html.reserve(marked.html.size() + 32768);
    html += "<title>" + EscapedHtml(title) + "</title>\n<style>" + StyleSheet;
    html += "</style></head><body>\n"
            R"(<nav id="report-directory" aria-label="报告目录">)"
            R"(<details class="directory-panel" open><summary>报告目录</summary>)";
    if (std::size_t next = 0; !marked.headings.empty())
        html += BuildReportDirectory(marked.headings, next);
    html += R"(</details></nav><main id="report-content"><h1>)" + EscapedHtml(title) + "</h1>";
    html += marked.html;
    html.append("</main>\n<script>").append(DirectoryScript).append("</script></body></html>");
    return html;
}

} // namespace JqIO::Gnss
